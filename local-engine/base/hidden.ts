import { Refusal } from './http/refusal';

/** Stands for a value that is known and not shown. The client uses the same sign. */
const HIDDEN = '•••';

const secretWord = /key|token|secret|pass|auth|sig/i;

export const isSecretName = (name: string): boolean => secretWord.test(name);

/** An address as it may be shown: without sign-in data and without the values of secrets. */
export function hideInAddress(address: string): string {
  const url = new URL(address);
  url.username = '';
  url.password = '';
  for (const name of new Set(url.searchParams.keys())) {
    if (isSecretName(name)) url.searchParams.set(name, HIDDEN);
  }
  return url.href.replaceAll(encodeURIComponent(HIDDEN), HIDDEN);
}

function hideInArg(arg: string, before = ''): string {
  if (/^--?[\w-]+$/.test(before) && isSecretName(before) && !arg.startsWith('-')) return HIDDEN;
  if (/^https?:\/\//i.test(arg) && URL.canParse(arg)) return hideInAddress(arg);
  const [, name = '', sign = ''] = /^([\w-]+)([=:])./.exec(arg) ?? [];
  // In one piece, because the form that shows the arguments divides them at blanks.
  return isSecretName(name) ? `${name}${sign}${HIDDEN}` : arg;
}

/** The arguments of a program as they may be shown. */
export const hideInArgs = (args: string[]): string[] =>
  args.map((arg, index) => hideInArg(arg, args[index - 1]));

/** Puts the stored arguments in the place of those that came back as they were shown. */
export function restoreArgs(args: string[], stored: string[]): string[] {
  const shown = hideInArgs(stored);
  return args.map((arg, index) => {
    if (!arg.includes(HIDDEN)) return arg;
    const known = shown[index] === arg ? stored[index] : stored[shown.indexOf(arg)];
    if (known === undefined) throw hiddenValue('args');
    return known;
  });
}

export function restoreAddress(address: string, stored: string | undefined): string {
  if (!address.includes(HIDDEN) && !address.includes(encodeURIComponent(HIDDEN))) return address;
  if (stored !== undefined && hideInAddress(stored) === address) return stored;
  throw hiddenValue('url');
}

const hiddenValue = (field: string) =>
  new Refusal(400, 'hidden_value', `A hidden value was changed. Type it anew in full.`, field);

/** Takes known secrets out of what a server says: some repeat them in their failures and results. */
export const withoutSecrets = (text: string, secrets: readonly string[]): string =>
  secrets.reduce((rest, secret) => rest.replaceAll(secret, HIDDEN), text);
