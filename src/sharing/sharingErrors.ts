/*
 * Maps failures of sharing requests to a code, a translated sentence and the action that a screen
 * offers next. sharingErrorInfo reduces its input to a string code, and findEntry looks that code
 * up in a fixed table. The text is translated at the time of the call, so the table can be built
 * once at load without fixing a language. Server errors and unknown codes get general entries, so
 * a lookup always ends with a text.
 */
import { EngineError } from '../engine/errors';
import { translate } from '../i18n/translate';

/** What a screen offers the user after an error. */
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
  /**
   * The code as it was received, even if the table does not know it and the text is the general
   * one.
   */
  code: string;
  text: string;
  /**
   * Null means that there is nothing to offer, as for HTTP_403, where trying again would not help.
   */
  action: SharingAction | null;
}

/**
 * The text is either Russian wording or a message key. Both forms go through translate.
 */
type ErrorEntry = [text: string, action: SharingAction | null];

/**
 * Entries used by several codes are constants, so a change of wording or action applies to all of
 * those codes.
 */
const paused: ErrorEntry = ['Доступ временно поставлен на паузу владельцем.', 'paused'];
const budgetExhausted: ErrorEntry = ['Выделенный бюджет бота исчерпан.', 'fallback'];
const tooFast: ErrorEntry = [
  'Слишком много запросов подряд. Попробуйте через пару секунд.',
  'cooldown',
];
const busy: ErrorEntry = [
  'Сервис временно занят. Попробуйте ещё раз — ваш код не сгорел.',
  'retry',
];
const invalidLimit: ErrorEntry = ['seq85.err_cap_amount', 'highlight'];
const tooManyBotsText =
  'Для ещё одного бота нет места. Удалите ненужного или поднимите лимит в разделе «Лимиты».';
const unknownError: ErrorEntry = ['Не получилось. Попробуйте ещё раз.', 'retry'];

/**
 * Keys are matched exactly, including case; two of them are in lower case.
 */
const sharingErrorTable: Record<string, ErrorEntry> = {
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
  ERR_CAP_EXCEEDED: budgetExhausted,
  ERR_SPONSOR_QUOTA_EXCEEDED: budgetExhausted,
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
  ERR_INVALID_CAP_AMOUNT: invalidLimit,
  ERR_CAP_AMOUNT_REQUIRED: invalidLimit,
  ERR_INVALID_INVITE_TOTAL_CAP: invalidLimit,
  ERR_OWN_INVITE: ['Это ваш собственный бот: он уже есть в списке.', 'close'],
  too_many_bots: [tooManyBotsText, 'close'],
  HTTP_403: ['Нет прав на это действие.', null],
};

function findEntry(code: string): ErrorEntry {
  // This runs before the lookup, so HTTP_503 gives the busy text without an entry of its own.
  // HTTP_404 passes this line, is not in the table, and ends as unknownError.
  if (code.startsWith('HTTP_5')) return busy;
  // A plain index would find inherited members: 'constructor' would return a function, and
  // destructuring it as a pair would throw.
  return (Object.hasOwn(sharingErrorTable, code) && sharingErrorTable[code]) || unknownError;
}

/** Returns the text and the action for an error code or a caught error. */
export function sharingErrorInfo(failure: unknown): SharingErrorInfo {
  // A plain string is taken as the code itself, so callers can pass a stored code as well as a
  // caught error.
  const errorCode = failure instanceof EngineError ? failure.code : failure;
  // Errors without a code come from the client itself. The user can try again.
  const code = typeof errorCode === 'string' ? errorCode : 'ERR_UPSTREAM_UNAVAILABLE';
  const [text, action] = findEntry(code);
  return { code, text: translate(text), action };
}
