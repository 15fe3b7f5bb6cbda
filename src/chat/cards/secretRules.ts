import type { ApiResult } from '../../engine/callApi';
import type { SecretRequest, SignInRequest } from '../../engine/records/types';
import { translate } from '../../i18n/translate';

export type SecretAction = 'save' | 'provided' | 'use' | 'dismiss' | 'resume';

/** The value goes into the vault, not into a setting of the engine. */
export const isCustomSecret = ({ target }: SecretRequest): boolean => target === 'customSecret';

export const isMailboxPassword = (secret: SecretRequest): boolean =>
  isCustomSecret(secret) && secret.delivery === 'email';

export const isUnsupportedSecret = ({ target }: SecretRequest): boolean =>
  target.toLowerCase() === 'composioapikey';

export interface RequestState {
  isDone: boolean;
  text: string;
}

const done = (key: string): RequestState => ({ isDone: true, text: translate(key) });
const closed = (key: string): RequestState => ({ isDone: false, text: translate(key) });

/** How a request for a secret has ended; null while it is open. */
export function endOfSecret(secret: SecretRequest): RequestState | null {
  const { savedAt, provided, dismissed, superseded, stopped, state } = secret;
  if (savedAt || provided || state === 'saved') return done('Готово · значение скрыто');
  if (dismissed || state === 'dismissed') return closed('Отложено');
  if (stopped) return closed('Действие остановлено');
  return superseded ? closed('Запрос уже закрыт') : null;
}

export function endOfSignIn(signIn: SignInRequest): RequestState | null {
  const { cancelled, expired, superseded, stopped, answeredInChat, state } = signIn;
  if (signIn.done || answeredInChat || state === 'done') return done('Карточка завершена');
  if (cancelled || state === 'cancelled') return closed('Отменено');
  if (expired) return closed('Карточка устарела');
  if (stopped) return closed('Действие остановлено');
  return superseded ? closed('Карточка закрыта') : null;
}

function endAfter(action: SecretAction): RequestState | undefined {
  switch (action) {
    case 'use':
      return done('Использован сохранённый секрет');
    case 'dismiss':
      return closed('Отложено');
    case 'resume':
      return undefined;
    default:
      return done('Сохранено · значение скрыто');
  }
}

/** What the card says after an action: an outcome closes it, an error leaves it open. */
export function readSecretResult(
  result: ApiResult<unknown>,
  action: SecretAction,
): { outcome?: RequestState; error?: string } {
  if (result.ok) return { outcome: endAfter(action) };
  if (result.status === 409) return { outcome: closed('Запрос уже закрыт') };
  if (result.status === 0) {
    return { error: translate('Нет связи с Tolva. Значение не отправлено.') };
  }
  const text = 'Не сохранено (HTTP {value0}). Значение не показано и не записано.';
  return { error: translate(text, { value0: result.status }) };
}
