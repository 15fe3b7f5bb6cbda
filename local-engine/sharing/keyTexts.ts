// Finds keys, tokens and long passwords by their form, whoever has issued them.

/** Code and instructions often mention the marks of a key without a key between them. */
const keyBody = '(?:[\\w+/]{40}|[\\da-f]{32}\\s)';
const keyLabel = '(?![^\\n-]{0,60}public)[^\\n-]{0,60}key[^\\n-]{0,20}';
const keyEnd = `-{4,5} ?END ${keyLabel}`;
const privateKey = new RegExp(
  `-{4,5} ?BEGIN ${keyLabel}-{4,5}(?=[\\s\\S]{0,200}${keyBody})(?:[\\s\\S]{0,16384}?${keyEnd}-{4,5}|[\\w+/=\\s]{0,16384})|${keyEnd}(?<=${keyBody}[\\s\\S]{0,130})`,
  'gi',
);

/** What can be a key: a long run with letters and digits, also in Base64. */
const run = /(?<![\w+/.-])(?=[A-Za-z_+/.-]{0,60}\d)[\w+/.-]{15,}\w/g;
const [FIRST_CHARACTERS, LAST_CHARACTERS] = [80, 24];
/** Random characters change between small letters, capitals and digits all the time, and words do not. */
const change = /[a-z](?=[A-Z\d])|[A-Z](?=\d)|\d(?=[A-Za-z])/g;
const isMixed = (text: string, share = 1 / 4): boolean =>
  (text.match(change)?.length ?? 0) >= text.length * share && /\d./.test(text);
/** The prefix of a token that says what it is, as in `sk-…` and `abcpat_…` */
const secretPrefix =
  /^(?:[a-z\d]{1,10}[_-]){0,2}(?:sk|key|secret|token|xox[a-z]|[a-z]{0,6}(?:pat|sec))[_-](?=[\w-]*[A-Za-z\d]{10})/;

function isRandom(value: string): boolean {
  const end = value.slice(-LAST_CHARACTERS);
  return (
    isMixed(value.slice(0, FIRST_CHARACTERS)) ||
    isMixed(end, secretPrefix.test(value) ? 1 / 8 : undefined)
  );
}

function inAnyCase(words: string): string {
  const forms = words
    .split(' ')
    .flatMap((word) => [word, word.replace(/^./, (one) => one.toUpperCase()), word.toUpperCase()]);
  // Files are searched with a character for each byte.
  const inBytes = forms.map((word) => String.fromCharCode(...new TextEncoder().encode(word)));
  return [...new Set([...forms, ...inBytes])].join('|');
}
/** A word for a key at the end of a name, as in `DB_PASS`, `apiKey` and "API key", but not in "Turkey" */
const name = `(?:${[
  `(?<!(?:page|sync|continuation)[-_]?)(?:${inAnyCase('token')})`,
  inAnyCase('secret password passwort passwd passphrase пароль credential authorization apikey'),
  '(?<![A-Za-z])(?:[Pp]ass|[Pp]wd|psk)|(?<=[a-z])P(?:ass|wd)|(?<![A-Z])(?:PASS|PWD)',
  '(?<!(?:[Pp]ub|[Pp]ublic|PUBLIC)[-_ ]?)(?:(?<=[a-z\\d])Key|(?<=\\w[-_ ])(?:[Kk]ey|KEY))',
].join('|')})(?![a-z])`;
/** What can stand between the name and the key: a scheme, or a beginning that only passwords have */
const beginning =
  '(?:[Bb]earer |[Bb]asic |[Tt]oken )?(?:[^\\s"\'`,;()]{0,40}[^\\w\\s"\'`,;()/.-])?$';
/** What stands before a value that is named as a key */
const named = new RegExp(
  [
    // Right behind the name, as in settings and notes
    `${name}[^\\n:=;&]{0,20}(?:=>|:=|[:=])[\\s"'\`*]{0,20}${beginning}`,
    // In quotation marks in the same statement, unless another name stands between them
    `${name}(?:(?!,\\s*["']?(?!value)\\w+["']?\\s?[:=])[^\\n;}]){0,80}["'\`>]${beginning}`,
    // Below the name, also in a table
    `${name}["'\`|,;\\s]{0,20}\\n(?:[|\\s:-]{1,80}\\n)?(?:[^\\n=:]{0,60}[|\\t,;])?[\\s"'\`]{0,60}(?:"?value"?: ?["'])?${beginning}`,
    '\\bcurl\\b[^\\n]{0,80} (?:-u|--user)[ =]?["\']?[^\\s:"\']{1,40}:$',
    // The token of a bot in a messenger follows the bot's number.
    '\\b\\d{8,10}:$',
  ].join('|'),
);
const NAME_LENGTH = 120;
/** Most texts before a value do not pass this, which is faster. */
const maybeNamed = /key|token|secret|pass|pwd|psk|credential|authorization|curl|[^\0-~]|\d:$/i;

/** The short prefix by which an issuer knows its tokens, as in `abc_v1_…` */
const issuer =
  /^(?!sha\d|md5)(?:(?:[a-z][a-z\d]{1,9}[_-]|[a-z][a-z\d]{1,3}\.){1,4}(?=[A-Za-z\d]{10})|[A-Z]{3,9}-(?=[A-Za-z\d]{4}))/;
/** `build-` and the like stand before a hash. */
const hash = /-(?:[\da-f]{32}|[\da-f]{40}|[\da-f]{64})$/;
/** A signed session */
const signed = /^(?=.{60})(?:[\w-]{1,60}\.){1,2}[\w-]{20,}$/;
const webhook = /^\/\/\S*hooks?\b\S*\/[\w-]{20,}$/;
const MAX_TOKEN_LENGTH = 1000;

/** Whether the form alone shows a token. Ids have a prefix too, but most are shorter. */
function isIssued(value: string): boolean {
  if (value.length > MAX_TOKEN_LENGTH) return false;
  const getLength = (prefix: RegExp) => value.length - (prefix.exec(value)?.[0] ?? value).length;
  return (
    getLength(secretPrefix) >= 16 ||
    (getLength(issuer) >= 28 && !hash.test(value)) ||
    signed.test(value) ||
    webhook.test(value)
  );
}

/** What stands before ids and hashes */
const openName =
  /(?:(?:\b|_)id|I[dD]|_ID|sha\d+|md5|hash|checksum|digest)["'`]?\s?[:=-]\s?["'`]?$|\w#$/;
/** Examples: "your-token-1", and those of JWT, OpenAPI, Ethereum, AWS and one-time codes. Google's are public. */
const harmlessValue =
  /^([\w+/-]{0,30}[-_+/])?(test|example|dummy|your)(?![a-z])|^(AIza|pk_|eyJ\w+\.eyJzdWIiOiIxMjM0NTY3ODkw|3fa85f64-5717-|(0x)?ac0974bec39a17e3|wJalrXUtnFEMI|JBSWY3DP)/i;
/** Addresses, names of files and functions, and hashes in a list of files also look random. */
const isName = (value: string, after: string): boolean =>
  (value.startsWith('//') && !webhook.test(value)) ||
  /\.[a-z][a-z\d]{0,4}$/.test(value) ||
  /^(\(| = | [ *][\w./])/.test(after);

function isToken(value: string, start: number, text: string): boolean {
  if (!isRandom(value)) return false;
  const before = text.slice(Math.max(0, start - NAME_LENGTH), start);
  if (!isIssued(value) && !(maybeNamed.test(before) && named.test(before))) return false;
  const end = start + value.length;
  return (
    !harmlessValue.test(value) && !openName.test(before) && !isName(value, text.slice(end, end + 3))
  );
}

/** Returns whether a text holds a private key, a token or a long password. */
export const holdsKey = (text: string): boolean =>
  text.search(privateKey) >= 0 ||
  Array.from(text.matchAll(run)).some(({ 0: value, index }) => isToken(value, index, text));
