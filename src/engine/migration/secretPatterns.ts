import type { SecretKind } from './redaction';

/** Not inside a word. */
const start = '(?<![A-Za-z0-9_])';

/** The published beginnings of keys and tokens, each with the body that its maker gives it. */
const apiKeys = [
  'ok[as]_[\\w-]{43}',
  'sk-(?:ant-|proj-|live-|test-)?[A-Za-z0-9_-]{16,}',
  '(?:sk|rk|pk)_(?:live|test)_[A-Za-z0-9]{12,}',
  'xai-[\\w-]{20,}',
  'gsk_[A-Za-z0-9]{40,}',
  'csk-[A-Za-z0-9]{32,}',
  'hf_[A-Za-z0-9]{30,}',
  'pypi-AgE[\\w-]{82,}',
  'gh[pousr]_[A-Za-z0-9]{20,}',
  'github_pat_\\w{20,}',
  'gl(?:pat|ptt|rt|dt)-[\\w-]{20,}',
  'xox[abeprs]-[A-Za-z0-9-]{20,}',
  'xapp-\\d-[A-Za-z0-9-]{20,}',
  '(?:AKIA|ASIA)[A-Z0-9]{16}',
  'AIza[\\w-]{30,}',
  'npm_[A-Za-z0-9]{20,}',
  'ntn_[A-Za-z0-9]{46}',
  'pplx-[A-Za-z0-9]{48}',
  'SG\\.[\\w-]{22}\\.[\\w-]{43}',
  'lin_[\\w-]{20,}',
  // Of bots in messengers.
  '\\d{8,10}:[\\w-]{35}',
  '[MNO][\\w-]{23,27}\\.[\\w-]{6}\\.[\\w-]{27,40}',
].join('|');

const pemLabel = '[A-Z0-9 ]{0,40}PRIVATE KEY(?: BLOCK)?-----';
const passwords = 'password|passwd|passphrase|пароль';
const keyNames = 'api[_-]?key|access[_-]?key|private[_-]?key|client[_-]?secret|token|secret';
/** A name as in settings, such as DB_PASSWORD: one of the words, with others around it. What is hidden
 * already is none. */
const named = (words: string) =>
  `(?!REDACTED_SECRET:)(?:[\\w-]{0,60}[_-])?(?:${words})(?:[_-][\\w-]{1,20})?`;
/** What stands between a name and its value, in prose and in JSON. */
const assigned = `["']?\\s*[:=]\\s*`;
const unmarked = '(?!\\[REDACTED)';

export interface SecretPattern {
  kind: SecretKind;
  /** Its first group, where it has one, stays in the text. */
  shape: RegExp;
  /** The second group is the name of the value, and tells whether that is a secret at all. */
  isNamed?: true;
  /** Spares texts without it the search, where that is slow. */
  needs?: string;
}

/** Applied one after another, each to the text as the earlier ones have left it. */
export const SECRET_TEXT_PATTERNS: SecretPattern[] = [
  {
    kind: 'private_key',
    needs: '-----BEGIN ',
    shape: new RegExp(`-----BEGIN ${pemLabel}[\\s\\S]{0,16384}?-----END ${pemLabel}`, 'g'),
  },
  {
    kind: 'private_key',
    needs: '-----BEGIN ',
    shape: new RegExp(`-----BEGIN ${pemLabel}[A-Za-z0-9+/=\\s]{0,16384}`, 'g'),
  },
  {
    kind: 'jwt',
    needs: 'eyJ',
    shape: /(?<![\w-])eyJ[\w-]{8,}\.[\w-]{8,}\.[\w-]{8,}/g,
  },
  {
    kind: 'oauth_token',
    shape: new RegExp(`${start}(Bearer)(\\s+)[A-Za-z0-9._~+/=-]{16,}`, 'gi'),
  },
  {
    kind: 'password',
    needs: 'uthorization',
    shape: new RegExp(`${start}(Authorization${assigned}["']?Basic\\s+)[A-Za-z0-9+/=]{6,}`, 'gi'),
  },
  { kind: 'webhook_secret', shape: new RegExp(`${start}whsec_[\\w-]{20,}`, 'g') },
  { kind: 'api_key', shape: new RegExp(`${start}(?:${apiKeys})`, 'g') },
  {
    kind: 'password',
    needs: '://',
    // No scheme is longer; without an end a text full of dots would take minutes.
    shape: new RegExp(`${start}([a-z][a-z0-9+.-]{0,40}://)[^\\s:@/]*:[^\\s@/]+@`, 'gi'),
  },
  {
    kind: 'password',
    isNamed: true,
    shape: new RegExp(
      `${start}((${named(passwords)})${assigned})${unmarked}["']?${unmarked}[^\\s"'\`,;]{4,}`,
      'giu',
    ),
  },
  {
    kind: 'api_key',
    isNamed: true,
    shape: new RegExp(
      `${start}((${named(keyNames)})${assigned})${unmarked}["']?[A-Za-z0-9._~+/=-]{12,}["']?`,
      'gi',
    ),
  },
];
