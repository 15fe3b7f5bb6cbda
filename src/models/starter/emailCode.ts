/*
 * Handles two sign-ins by e-mailed code: one raises the free allowance, the other signs in to an
 * account of the engine. Both have a start step and a finishing step, and both check and normalize
 * their input before a request is sent. The first links its steps by the `flowId` that the start
 * returns, the second by sending the address again. Failures are thrown as `EngineError`s, whose
 * codes `signInErrorText` turns into a translated text for the user.
 */
import { jsonInit } from '../../engine/callApi';
import { EngineError } from '../../engine/errors';
import { hasFields, isNonBlankText } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { emailAuthError, postEmailAuth, starterErrorFrom, starterFetch } from './starterApi';
import { loadStarterStatus, parseStarterStatus, type StarterStatus } from './status';

const LOCAL_PART = /^[^\s@<>()[\]\\,;:"]{1,64}$/;
/**
 * A label has 1 to 63 characters and no hyphen at either end. The pattern knows only lowercase
 * letters, so the domain must be lowercased first.
 */
const LABEL = /^[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?$/;

/** Returns the normalized address, or null if it is invalid. */
export function normalizeEmail(text: string): string | null {
  const typed = text.trim();
  const at = typed.lastIndexOf('@');
  // Without an `@` the index is -1, and `slice(0, -1)` would turn `ada` into the plausible name
  // `ad`. Raising it to 0 gives an empty name, which fails the pattern.
  const name = typed.slice(0, Math.max(at, 0));
  const domain = typed.slice(at + 1).toLowerCase();
  const labels = domain.split('.');
  const isAddress =
    typed.length <= 254 &&
    LOCAL_PART.test(name) &&
    labels.length > 1 &&
    labels.every((label) => LABEL.test(label));
  // Only the domain is lowercased; the case of the name is kept as typed.
  return isAddress ? `${name}@${domain}` : null;
}

export const isEmailCode = (text: string): boolean => /^\d{4,8}$/.test(text.trim());

function requireEmail(text: string): string {
  const email = normalizeEmail(text);
  if (!email) throw new EngineError('Invalid email', 0, 'invalid_email');
  return email;
}

/**
 * Trims like the check does, so a pasted code with spaces around it is accepted and sent without
 * them.
 */
function requireCode(text: string): string {
  if (!isEmailCode(text)) throw new EngineError('Invalid code', 0, 'invalid_code');
  return text.trim();
}

/** Requests a code that raises the free allowance. Resolves to the id of this sign-in. */
export async function startStarterEmailCode(email: string): Promise<string> {
  const init = jsonInit('POST', { method: 'email_otp', email: requireEmail(email) });
  const answer = await starterFetch('/api/tolva-starter/auth/start', init);
  const { flowId } = answer.body;
  // A success without an id is treated as a failure, because `completeStarterEmailCode` cannot go
  // on without it.
  if (answer.ok && isNonBlankText(flowId)) return flowId;
  throw starterErrorFrom(answer, 'starter_auth_start_failed');
}

/** Submits the code. Resolves to the new allowance. */
export async function completeStarterEmailCode(
  flowId: string,
  code: string,
): Promise<StarterStatus> {
  const init = jsonInit('POST', { flowId, code: requireCode(code) });
  const answer = await starterFetch('/api/tolva-starter/auth/complete', init);
  if (!answer.ok) throw starterErrorFrom(answer, 'starter_auth_complete_failed');
  // The allowance may be nested under `status` or be the body itself.
  const record = hasFields(answer.body.status) ? answer.body.status : answer.body;
  const status = parseStarterStatus(record);
  // The code was accepted at this point. If the answer holds no readable allowance, it is
  // requested separately instead of reporting a failure.
  return status.available ? status : loadStarterStatus();
}

/** Requests a code for the sign-in to an account of the engine. */
export async function startEmailSignIn(email: string): Promise<void> {
  const answer = await postEmailAuth('/api/auth/email/start', { email: requireEmail(email) });
  if (!answer.ok) throw emailAuthError(answer, 'email_start_failed');
}

export async function verifyEmailCode(email: string, code: string): Promise<void> {
  const body = { email: requireEmail(email), code: requireCode(code), label: 'Tolva Web' };
  const answer = await postEmailAuth('/api/auth/email/verify', body);
  if (!answer.ok) throw emailAuthError(answer, 'email_verify_failed');
  // The request succeeded, but the user is not signed in yet. Throwing keeps the caller from
  // taking this for a finished sign-in; the 401 is set here and is not the status of the answer.
  if (answer.body.status === 'second_factor_pending') {
    throw new EngineError('An authenticator app protects this account', 401, 'second_factor');
  }
}

const unavailableText =
  'Сервис входа Tolva сейчас недоступен. Ваши модели (BYO) продолжают работать — повторите вход позже.';

/**
 * The keys are the error codes thrown above and in the modules this one calls. A code without an
 * entry gets `defaultErrorText`.
 */
const errorTexts: Record<string, string> = {
  invalid_email: 'Проверьте адрес почты.',
  invalid_code: 'Введите код из письма — от 4 до 8 цифр.',
  starter_accounting_unavailable: unavailableText,
  starter_unreachable: unavailableText,
  disposable_email: 'Одноразовые адреса не подходят для бесплатного Starter.',
  email_not_set_up:
    'Вход по почте для этого адреса не настроен. Войдите через Passkey или код подключения.',
  cloud_personal:
    'Этот кабинет не принимает вход по почте. Войдите через Passkey или код подключения.',
  email_code_wrong: 'Код не подошёл. Проверьте последнее письмо и введите код ещё раз.',
  second_factor:
    'Этот аккаунт защищён приложением-аутентификатором. Войдите через «Профиль» → «Выйти или сменить аккаунт».',
  sign_in_too_many: 'Слишком много попыток входа. Подождите несколько минут и повторите.',
};

const defaultErrorText = 'Не удалось войти с этим кодом. Проверьте почту и попробуйте ещё раз.';

export function signInErrorText(error: unknown): string {
  const code = (error instanceof EngineError && error.code) || '';
  // `Object.hasOwn` keeps a code such as `constructor` from finding an inherited property instead
  // of a text.
  return translate((Object.hasOwn(errorTexts, code) && errorTexts[code]) || defaultErrorText);
}
