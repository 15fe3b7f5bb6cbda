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
  'ya29\\.[\\w-]{20,}',
  '1//0[\\w-]{30,}',
  'GOCSPX-[\\w-]{20,}',
  // Of bots in messengers.
  '\\d{8,10}:[\\w-]{35}',
  '[MNO][\\w-]{23,27}\\.[\\w-]{6}\\.[\\w-]{27,40}',
].join('|');

const pemLabel = '[A-Z0-9 ]{0,40}PRIVATE KEY(?: BLOCK)?-----';
const keyNames = '(?:api|access|private|secret)[ _-]?key|client[_-]?secret|token|secret';
/** What is hidden already is no name. */
const unhidden = '(?!REDACTED_SECRET:)';
/** A name as in settings, such as JWT_SECRET: one of the words, with others around it. */
const named = (words: string) =>
  `${unhidden}(?:[\\w-]{0,60}[_-])?(?:${words})(?:[_-][\\w-]{1,20})?`;
/** The words may stand anywhere, as in dbPassword, PGPASSWORD and accessToken. */
const containing = (words: string) => `${unhidden}[\\w-]{0,60}?(?:${words})[\\w-]{0,20}`;
const passwords = `${containing('password(?!less)|passwd|passphrase')}|пароль|[\\w-]{1,60}_(?:pass|pwd)`;
const otherNames = /key|token|secret|auth|credential|session|cookie/i;
/** What stands between a name and its value, in prose, Markdown, JSON and code. */
const assigned = `["'\`*]{0,3}\\s*(?:=>|:=|[:=])\\*{0,2}\\s*`;
const unmarked = '(?!["\'`]?\\[REDACTED)';
/** Up to the closing mark, which stays. */
const quoted = (letter: string, least: number) =>
  ['"', "'", '`']
    .map((mark) => `${mark}(?:(?!${mark})${letter}){${least},500}(?=${mark})`)
    .join('|');

export interface SecretPattern {
  kind: SecretKind;
  /** Its first group, where it has one, stays in the text. */
  shape: RegExp;
  /** The second group is the name of the value, and tells whether that is a secret at all. */
  isNamed?: true;
  /** Spares texts without it the search, where that is slow. */
  needs?: RegExp;
}

/** Applied one after another, each to the text as the earlier ones have left it. */
export const SECRET_TEXT_PATTERNS: SecretPattern[] = [
  {
    kind: 'private_key',
    needs: /-----BEGIN /,
    shape: new RegExp(`-----BEGIN ${pemLabel}[\\s\\S]{0,16384}?-----END ${pemLabel}`, 'g'),
  },
  {
    kind: 'private_key',
    needs: /-----BEGIN /,
    shape: new RegExp(`-----BEGIN ${pemLabel}[A-Za-z0-9+/=\\s]{0,16384}`, 'g'),
  },
  {
    kind: 'jwt',
    needs: /eyJ/,
    shape: /(?<![\w-])eyJ[\w-]{8,}\.[\w-]{8,}\.[\w-]{8,}/g,
  },
  {
    kind: 'oauth_token',
    needs: /bearer/i,
    shape: new RegExp(`${start}(Bearer)(\\s+)[A-Za-z0-9._~+/=-]{16,}`, 'gi'),
  },
  {
    kind: 'password',
    needs: /authorization/i,
    shape: new RegExp(
      `${start}(Authorization${assigned}["']?(?:Basic|Token|ApiKey|Bot)\\s+)[\\w.~+/=:-]{6,}`,
      'gi',
    ),
  },
  {
    kind: 'cookie',
    needs: /cookie/i,
    shape: new RegExp(`${start}(Cookie:\\s*)${unmarked}[\\w.-]+=[^\\n"']{6,}`, 'gi'),
  },
  { kind: 'webhook_secret', needs: /whsec_/, shape: new RegExp(`${start}whsec_[\\w-]{20,}`, 'g') },
  {
    kind: 'webhook_secret',
    needs: /hooks/,
    shape:
      /(\/\/hooks\.slack\.com\/services\/|\/\/discord(?:app)?\.com\/api\/webhooks\/)[\w/-]{20,}/g,
  },
  { kind: 'api_key', shape: new RegExp(`${start}(?:${apiKeys})`, 'g') },
  {
    kind: 'password',
    needs: /:\/\//,
    // No scheme is longer; without an end a text full of dots would take minutes.
    shape: new RegExp(`${start}([a-z][a-z0-9+.-]{0,40}://)[^\\s:@/]*:[^\\s@/]+@`, 'gi'),
  },
  {
    kind: 'password',
    needs: /curl/,
    shape: /(\bcurl\b[^\n]{0,300}?\s(?:-u|--user)[\s=]*["']?[^\s:"']{1,100}:)[^\s"']{3,}/g,
  },
  {
    kind: 'password',
    isNamed: true,
    needs: /pass|_pwd|пароль/i,
    shape: new RegExp(
      `${start}((${passwords})${assigned})${unmarked}(?:${quoted('[^\\n]', 4)}|["'\`]?[^\\s"'\`,;]{4,})`,
      'giu',
    ),
  },
  {
    // "My password is …": a word would be said about it.
    kind: 'password',
    needs: /pass|пароль/i,
    shape:
      /((?:password|passwd|passphrase|пароль)\s(?:is|это|[—–-])\s|--password\s)(?=\S{0,60}\d)[^\s"'`,;]{4,}/giu,
  },
  {
    kind: 'password',
    isNamed: true,
    needs: /<\//,
    shape: /(<([\w-]{3,60})>)(?!\[REDACTED)[^<\s]{4,500}(?=<\/)/g,
  },
  {
    kind: 'api_key',
    isNamed: true,
    needs: otherNames,
    shape: new RegExp(
      `${start}((${named(keyNames)})${assigned})${unmarked}["'\`]?[A-Za-z0-9._~+/=-]{12,}["'\`]?`,
      'gi',
    ),
  },
  {
    // As in a file of settings, where whatever follows is the value.
    kind: 'api_key',
    isNamed: true,
    shape: new RegExp(
      `${start}((${unhidden}[A-Z][A-Z0-9_]{2,60})=)${unmarked}(?![$<{])(?:${quoted('[^\\n]', 4)}|[^\\s"'\`]{4,})`,
      'g',
    ),
  },
  {
    // In code the value is often worked out, and then no secret: a written one is quoted or has figures.
    kind: 'api_key',
    isNamed: true,
    needs: otherNames,
    shape: new RegExp(
      `${start}((${containing(otherNames.source)})${assigned})${unmarked}(?:${quoted('\\S', 8)}|(?=[\\w~+/=-]{0,60}\\d)[\\w~+/=-]{12,})`,
      'gi',
    ),
  },
];
