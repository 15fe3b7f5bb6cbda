import type { SecretKind } from './redaction';

/** apiKey, X-Api-Key and "api key" as one form of words joined by "_". */
export const snakeKeyName = (key: string): string =>
  key
    .replace(/([a-z0-9])([A-Z])/g, '$1_$2')
    .replace(/[\s-]+/g, '_')
    .toLowerCase();

/** A whole word of a name whose words are joined by "_". */
const word = (words: string) => new RegExp(`(?:^|_)(?:${words})(?:_|$)`);

const secretWords = word(
  'api_?key|token|secret|passwd|passphrase|credentials?|auth|authorization|bearer|cookies?|private_?key|access_?key|session_?(?:id|key|token)',
);
const measures = word('counts?|limits?|usage|total|max|min|num|budget|length|len|estimate');
const descriptions = /_(?:status|kind|type|mode|state|method|scheme|required|names?)$/;

/** An export repeats a few names hundreds of thousands of times. */
const judged = new Map<string, boolean>();
const MOST_JUDGED = 1000;

/** Whether what stands under this name is a secret, and not a figure or a word about one. */
export function isSecretKeyName(key: string): boolean {
  const known = judged.get(key);
  if (known !== undefined) return known;
  const name = snakeKeyName(key);
  const isSecret =
    (secretWords.test(name) || name.includes('password')) &&
    !measures.test(name) &&
    !descriptions.test(name);
  if (judged.size >= MOST_JUDGED) judged.clear();
  judged.set(key, isSecret);
  return isSecret;
}

const shortNames =
  /^пароль$|_(?:pass|pwd)$|(?:^|_)(?:account|app|encryption|master|signing|storage)_?key$/;

/** The same for a name that stands in a text, where people write shorter. */
export const isSecretSettingName = (name: string): boolean =>
  isSecretKeyName(name) || shortNames.test(snakeKeyName(name));

const kinds: [RegExp, SecretKind][] = [
  [/pass(?:word|wd|phrase)/, 'password'],
  [/cookie/, 'cookie'],
  [/private_?key/, 'private_key'],
  [/webhook|signing|(?:^|_)secret(?:_|$)/, 'webhook_secret'],
  [/(?:api|access)_?key/, 'api_key'],
  [/token|bearer|auth|session/, 'oauth_token'],
];

export function secretKindOfKey(key: string): SecretKind {
  const name = snakeKeyName(key);
  return kinds.find(([shape]) => shape.test(name))?.[1] ?? 'generic_credential';
}
