import { shortenText } from '../../../engine/shortenText';

const mask = '••••';
const quoted = String.raw`"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'`;

const headerLine = /\b((?:proxy-)?authorization|(?:set-)?cookie)[^\S\r\n]*:.*/gi;
const keyValuePair = new RegExp(
  String.raw`(password|passwd|pwd|secret|token|api[_-]?key|cookie|authorization|session|sessionid)(["']?)\s*:\s*(${quoted}|[^\s,}\]]+)`,
  'gi',
);
// Also matches variables such as GITHUB_TOKEN, where an underscore precedes the keyword.
const assignment = new RegExp(
  String.raw`(?<![a-z\d])(token|secret|password|passwd|api[_-]?key|authorization|cookie|session)\s*[:=]\s*(${quoted}|[^\s,;&]+)`,
  'gi',
);
const knownToken =
  /\b(?:sk|pk|rk|xox[abpr]|gh[ops]_|github_pat_|glpat-|AKIA|ASIA|AIza|ya29|eyJ)[\w.-]{8,}/g;
const bearer = /\bbearer\s+[\w.~+/=-]{8,}/gi;
const queryValue = /([?&](?:token|key|secret|sig|signature|code|password|access_token)=)[^&\s]*/gi;
const hexadecimal = /\b[a-f\d]{32,}\b/gi;
const base64 = /\b[a-z\d+/]{40,}={0,2}/gi;
// The lookbehind avoids quadratic time on long runs without an "@".
const email = /(?<![\w.%+-])[\w.%+-]+@[a-z\d.-]+\.[a-z]{2,}/gi;
const phone = /\+?\d[\d\s().-]{9,}\d/g;

const isPhone = (text: string) =>
  text.replace(/\D/g, '').length >= 10 && !/^\d{4}-\d{2}-\d{2}/.test(text);

/**
 * Masks keys, passwords, email addresses and phone numbers. The order matters, because later
 * patterns see the masks of earlier ones.
 */
export function maskActivitySecrets(text: string): string {
  return text
    .replace(headerLine, `$1: ${mask}`)
    .replace(keyValuePair, (all, name: string, quote: string, value: string) =>
      /^["']?••••["']?$/.test(value) ? all : `${name}${quote}: "${mask}"`,
    )
    .replace(knownToken, mask)
    .replace(bearer, `Bearer ${mask}`)
    .replace(assignment, (all, name: string, value: string) =>
      value === mask ? all : `${name}=${mask}`,
    )
    .replace(queryValue, `$1${mask}`)
    .replace(hexadecimal, mask)
    .replace(base64, mask)
    .replace(email, '•••@•••')
    .replace(phone, (all) => (isPhone(all) ? '•••' : all));
}

/** Shortens free text of a tool to one line and masks its secrets. */
export function redactActivityText(value: unknown, limit = 140): string {
  if (typeof value !== 'string') return '';
  return shortenText(maskActivitySecrets(value.replace(/\s+/g, ' ').trim()), limit);
}
