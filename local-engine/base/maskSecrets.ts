import { ApiError } from './http/apiError';

/** Replaces a secret value. The client uses the same characters. */
const MASK = '•••';

const secretNamePattern = /key|token|secret|pass|auth|sig/i;

export const isSecretName = (name: string): boolean => secretNamePattern.test(name);

/** Removes sign-in data and the values of secret parameters, so that the URL can be shown. */
export function maskUrl(address: string): string {
  const url = new URL(address);
  url.username = '';
  url.password = '';
  for (const name of new Set(url.searchParams.keys())) {
    if (isSecretName(name)) url.searchParams.set(name, MASK);
  }
  return url.href.replaceAll(encodeURIComponent(MASK), MASK);
}

function maskArg(arg: string, previous = ''): string {
  if (/^--?[\w-]+$/.test(previous) && isSecretName(previous) && !arg.startsWith('-')) return MASK;
  if (/^https?:\/\//i.test(arg) && URL.canParse(arg)) return maskUrl(arg);
  const [, name = '', sign = ''] = /^([\w-]+)([=:])./.exec(arg) ?? [];
  // The result has no spaces, because the form that shows the arguments splits them there.
  return isSecretName(name) ? `${name}${sign}${MASK}` : arg;
}

export const maskArgs = (args: string[]): string[] =>
  args.map((arg, index) => maskArg(arg, args[index - 1]));

/** Puts the stored secrets back into arguments that the client received masked and sends again. */
export function restoreArgs(args: string[], stored: string[]): string[] {
  const shown = maskArgs(stored);
  return args.map((arg, index) => {
    if (!arg.includes(MASK)) return arg;
    const known = shown[index] === arg ? stored[index] : stored[shown.indexOf(arg)];
    if (known === undefined) throw createMaskedValueError('args');
    return known;
  });
}

export function restoreUrl(address: string, stored: string | undefined): string {
  if (!address.includes(MASK) && !address.includes(encodeURIComponent(MASK))) return address;
  if (stored !== undefined && maskUrl(stored) === address) return stored;
  throw createMaskedValueError('url');
}

const createMaskedValueError = (field: string) =>
  new ApiError(400, 'hidden_value', `A hidden value was changed. Enter it again in full.`, field);

/**
 * Replaces the given secrets in a text. Some servers repeat the secrets of a request in their
 * errors and results.
 */
export const maskSecrets = (text: string, secrets: readonly string[]): string =>
  secrets.reduce((rest, secret) => rest.replaceAll(secret, MASK), text);
