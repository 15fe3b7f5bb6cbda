/*
 * Decides how a request for a secret or a sign-in has ended, either from the flags in its record
 * or from the reply to an action. The record readers return null while a request is open, and
 * hasOpenRequest relies on that. Flags are tested in a fixed order, so a record with several of
 * them gets the text of the first match. The Russian text serves as the translation key and is
 * translated on each call.
 */
import type { ApiResult } from '../../engine/callApi';
import type { SecretRequest, SignInRequest } from '../../engine/records/types';
import { translate } from '../../i18n/translate';

export type SecretAction = 'save' | 'provided' | 'use' | 'dismiss' | 'resume';

/** Returns true if the secret is saved in the vault, not as a setting of the engine. */
export const isCustomSecret = ({ target }: SecretRequest): boolean => target === 'customSecret';

export const isMailboxPassword = (secret: SecretRequest): boolean =>
  isCustomSecret(secret) && secret.delivery === 'email';

/**
 * The target is lower-cased first, so the literal must stay in lower case or it would never match.
 */
export const isUnsupportedSecret = ({ target }: SecretRequest): boolean =>
  target.toLowerCase() === 'composioapikey';

export interface RequestOutcome {
  /**
   * False means closed without completion, not open: an open request has no outcome object.
   */
  isDone: boolean;
  text: string;
}

const done = (key: string): RequestOutcome => ({ isDone: true, text: translate(key) });
const closed = (key: string): RequestOutcome => ({ isDone: false, text: translate(key) });

/** Returns how a request for a secret has ended, or null while it is open. */
export function getSecretOutcome(secret: SecretRequest): RequestOutcome | null {
  const { savedAt, provided, dismissed, superseded, stopped, state } = secret;
  // Completion is tested first, so { savedAt: 5, superseded: true } still counts as done.
  if (savedAt || provided || state === 'saved') return done('Готово · значение скрыто');
  if (dismissed || state === 'dismissed') return closed('Отложено');
  if (stopped) return closed('Действие остановлено');
  return superseded ? closed('Запрос уже закрыт') : null;
}

export function getSignInOutcome(signIn: SignInRequest): RequestOutcome | null {
  const { cancelled, expired, superseded, stopped, answeredInChat, state } = signIn;
  if (signIn.done || answeredInChat || state === 'done') return done('Карточка завершена');
  if (cancelled || state === 'cancelled') return closed('Отменено');
  if (expired) return closed('Карточка устарела');
  if (stopped) return closed('Действие остановлено');
  return superseded ? closed('Карточка закрыта') : null;
}

function getActionOutcome(action: SecretAction): RequestOutcome | undefined {
  switch (action) {
    case 'use':
      return done('Использован сохранённый секрет');
    case 'dismiss':
      return closed('Отложено');
    case 'resume':
      // Resuming gives neither an outcome nor an error, so the card stays as it is until the
      // thread is reloaded.
      return undefined;
    default:
      return done('Сохранено · значение скрыто');
  }
}

/**
 * Returns the card's new state after an action. An outcome closes the card, an error leaves it
 * open.
 */
export function readSecretResult(
  result: ApiResult<unknown>,
  action: SecretAction,
): { outcome?: RequestOutcome; error?: string } {
  if (result.ok) return { outcome: getActionOutcome(action) };
  // A conflict closes the card instead of showing an error, so the user is not invited to try
  // again.
  if (result.status === 409) return { outcome: closed('Запрос уже закрыт') };
  if (result.status === 0) {
    return { error: translate('Нет связи с Tolva. Значение не отправлено.') };
  }
  const text = 'Не сохранено (HTTP {value0}). Значение не показано и не записано.';
  return { error: translate(text, { value0: result.status }) };
}
