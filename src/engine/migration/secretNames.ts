import type { SecretKind } from './redaction';

/** Converts names such as apiKey, X-Api-Key and "api key" to snake case. */
export const snakeKeyName = (key: string): string =>
  key
    .replace(/([a-z0-9])([A-Z])/g, '$1_$2')
    .replace(/[\s-]+/g, '_')
    .toLowerCase();

/** Matches whole words in a snake-case name. */
const wordPattern = (words: string) => new RegExp(`(?:^|_)(?:${words})(?:_|$)`);

const secretWords = wordPattern(
  'api_?key|token|secret|passwd|passphrase|credentials?|auth|authorization|bearer|cookies?|private_?key|access_?key|session_?(?:id|key|token)',
);
const measures = wordPattern('counts?|limits?|usage|total|max|min|num|budget|length|len|estimate');
const descriptions = /_(?:status|kind|type|mode|state|method|scheme|required|names?)$/;

/** Exports repeat a few names hundreds of thousands of times, so the results are cached. */
const isSecretCache = new Map<string, boolean>();
const MAX_CACHED_NAMES = 1000;

/** True if a field with this name contains a secret, not a number or a description. */
export function isSecretKeyName(key: string): boolean {
  const known = isSecretCache.get(key);
  if (known !== undefined) return known;
  const name = snakeKeyName(key);
  const isSecret =
    (secretWords.test(name) || name.includes('password')) &&
    !measures.test(name) &&
    !descriptions.test(name);
  if (isSecretCache.size >= MAX_CACHED_NAMES) isSecretCache.clear();
  isSecretCache.set(key, isSecret);
  return isSecret;
}

const shortNames =
  /^пароль$|_(?:pass|pwd)$|(?:^|_)(?:account|app|encryption|master|signing|storage)_?key$/;

/**
 * Like `isSecretKeyName`, for settings that people mention in normal text, where short forms such
 * as "pass" are common.
 */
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
