import { EngineError } from '../engine/errors';
import { translate } from '../i18n/translate';

/** What a sharing screen offers after a failure. */
type SharingAction =
  | 'highlight'
  | 'try_other'
  | 'request_new'
  | 'request_access'
  | 'close'
  | 'paused'
  | 'fallback'
  | 'readonly'
  | 'sign_in'
  | 'cooldown'
  | 'retry';

export interface SharingErrorInfo {
  code: string;
  text: string;
  action: SharingAction | null;
}

type Row = [text: string, action: SharingAction | null];

const paused: Row = ['Доступ временно поставлен на паузу владельцем.', 'paused'];
const usedUp: Row = ['Выделенный бюджет бота исчерпан.', 'fallback'];
const tooFast: Row = ['Слишком много запросов подряд. Попробуйте через пару секунд.', 'cooldown'];
const busy: Row = ['Сервис временно занят. Попробуйте ещё раз — ваш код не сгорел.', 'retry'];
const wrongLimit: Row = ['seq85.err_cap_amount', 'highlight'];
const noRoom =
  'Для ещё одного бота нет места. Удалите ненужного или поднимите лимит в разделе «Лимиты».';
const failed: Row = ['Не получилось. Попробуйте ещё раз.', 'retry'];

const sharingErrorTable: Record<string, Row> = {
  ERR_INVALID_CODE: ['Код не похож на приглашение Tolva. Проверьте символы.', 'highlight'],
  ERR_INVITE_NOT_FOUND: [
    'Код не найден. Попросите автора прислать актуальную ссылку.',
    'try_other',
  ],
  ERR_INVITE_EXHAUSTED: ['Все места по этой ссылке уже заняты.', 'request_access'],
  ERR_INVITE_EXPIRED: ['Срок действия кода истёк.', 'request_new'],
  ERR_INVITE_REVOKED: ['Владелец отключил этот код.', 'close'],
  ERR_INVITE_PAUSED: paused,
  ERR_GRANT_PAUSED: paused,
  ERR_CAP_EXCEEDED: usedUp,
  ERR_SPONSOR_QUOTA_EXCEEDED: usedUp,
  ERR_LEASE_EXPIRED_READONLY: [
    'Срок доступа закончился — история переписки сохранена.',
    'readonly',
  ],
  ERR_DEMO_TURNS_EXCEEDED: [
    'Бесплатные 3 сообщения закончились — войдите по почте, чтобы продолжить.',
    'sign_in',
  ],
  ERR_DEMO_DAILY_CAP: [
    'Дневной лимит демо для этого бота исчерпан. Вы можете сразу запросить доступ.',
    'request_access',
  ],
  ERR_DEMO_IP_LIMIT: [
    'Вы уже попробовали максимум демо-сессий на сегодня. Войдите по почте, чтобы запросить доступ.',
    'sign_in',
  ],
  ERR_RATE_LIMITED: tooFast,
  ERR_CONCURRENCY_LIMIT: tooFast,
  tenant_provision_retry: busy,
  ERR_UPSTREAM_UNAVAILABLE: busy,
  ERR_AUTH_REQUIRED: ['Войдите по почте, чтобы продолжить.', 'sign_in'],
  ERR_SPONSOR_QUOTA_PROTECTED: ['seq85.err_quota_protected', 'fallback'],
  ERR_SPONSOR_COMPUTER_OFFLINE: ['seq88.err_offline', 'retry'],
  ERR_INVALID_QUOTA_STOP_PCT: ['seq85.err_quota_stop', 'highlight'],
  ERR_INVALID_CAP_AMOUNT: wrongLimit,
  ERR_CAP_AMOUNT_REQUIRED: wrongLimit,
  ERR_INVALID_INVITE_TOTAL_CAP: wrongLimit,
  ERR_OWN_INVITE: ['Это ваш собственный бот: он уже есть в списке.', 'close'],
  too_many_bots: [noRoom, 'close'],
  HTTP_403: ['Нет прав на это действие.', null],
};

function rowOf(code: string): Row {
  if (code.startsWith('HTTP_5')) return busy;
  return (Object.hasOwn(sharingErrorTable, code) && sharingErrorTable[code]) || failed;
}

/** What went wrong, from the code of an answer or from a caught failure. */
export function sharingErrorInfo(failure: unknown): SharingErrorInfo {
  const told = failure instanceof EngineError ? failure.code : failure;
  // A fault of our own may pass; the reader can try again.
  const code = typeof told === 'string' ? told : 'ERR_UPSTREAM_UNAVAILABLE';
  const [text, action] = rowOf(code);
  return { code, text: translate(text), action };
}
