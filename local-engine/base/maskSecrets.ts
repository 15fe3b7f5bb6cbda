import {
  hasHiddenSecret,
  isSecretName,
  maskUrlSecrets,
  SECRET_MASK,
} from '../../src/engine/maskUrlSecrets';
import { ApiError } from './http/apiError';

function maskArg(arg: string, previous = ''): string {
  if (/^--?[\w-]+$/.test(previous) && isSecretName(previous) && !arg.startsWith('-'))
    return SECRET_MASK;
  if (/^https?:\/\//i.test(arg) && URL.canParse(arg)) return maskUrlSecrets(arg);
  const [, name = '', sign = ''] = /^([\w-]+)([=:])./.exec(arg) ?? [];
  // The result has no spaces, because the form that shows the arguments splits them there.
  return isSecretName(name) ? `${name}${sign}${SECRET_MASK}` : arg;
}

export const maskArgs = (args: string[]): string[] =>
  args.map((arg, index) => maskArg(arg, args[index - 1]));

/** Puts the stored secrets back into arguments that the client received masked and sends again. */
export function restoreArgs(args: string[], stored: string[]): string[] {
  const shown = maskArgs(stored);
  return args.map((arg, index) => {
    if (!arg.includes(SECRET_MASK)) return arg;
    const known = shown[index] === arg ? stored[index] : stored[shown.indexOf(arg)];
    if (known === undefined) throw createMaskedValueError('args');
    return known;
  });
}

export function restoreUrl(address: string, stored: string | undefined): string {
  if (!hasHiddenSecret(address)) return address;
  if (stored !== undefined && maskUrlSecrets(stored) === address) return stored;
  throw createMaskedValueError('url');
}

const createMaskedValueError = (field: string) =>
  new ApiError(400, 'hidden_value', `A hidden value was changed. Enter it again in full.`, field);
