import type { SecretKind } from './redaction';

/** Prevents matches inside a word. */
const wordStart = '(?<![A-Za-z0-9_])';

/** The published key and token formats of services. */
export const API_KEY_SHAPES = [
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
  // The tokens of Telegram and Discord bots.
  '\\d{8,10}:[\\w-]{35}',
  '[MNO][\\w-]{23,27}\\.[\\w-]{6}\\.[\\w-]{27,40}',
].join('|');

const pemLabel = '[A-Z0-9 ]{0,40}PRIVATE KEY(?: BLOCK)?-----';
const keyNames = '(?:api|access|private|secret)[ _-]?key|client[_-]?secret|token|secret';
/** Prevents a match with a secret that is already redacted. */
const notRedactedName = '(?!REDACTED_SECRET:)';
/** Matches the name of a setting, such as JWT_SECRET, that contains one of the words. */
const settingName = (words: string) =>
  `${notRedactedName}(?:[\\w-]{0,60}[_-])?(?:${words})(?:[_-][\\w-]{1,20})?`;
/** The words may be anywhere in the name, as in dbPassword, PGPASSWORD and accessToken. */
const nameContaining = (words: string) => `${notRedactedName}[\\w-]{0,60}?(?:${words})[\\w-]{0,20}`;
const passwords = `${nameContaining('password(?!less)|passwd|passphrase')}|пароль|[\\w-]{1,60}_(?:pass|pwd)`;
const otherNames = /key|token|secret|auth|credential|session|cookie/i;
/** Matches what is between a name and its value in prose, Markdown, JSON and code. */
const assignment = `["'\`*]{0,3}\\s*(?:=>|:=|:\\s*(?:string|str)\\s*=|[:=])\\*{0,2}\\s*`;

/** What code says about a secret without containing it. A single other word may be a password. */
const codeValues = [
  /&?(?:string|number|boolean|integer|bytes|unknown|undefined|null|none|true|false)(?=[\s;,)\]}[|=?]|$)/,
  /["'`]?(?:(?:process|import\.meta)\.env\b|os\.environ\b|\$_[A-Z]+\[)/,
  /["'`]?(?:\$\{[^}\n]{1,100}\}|\$\([^)\n]{1,100}\))(?=["'`\s;,)]|$)/,
  // A call of a method, such as "request.headers.get(".
  /(?:(?:await|new)\s+)?\$?[a-z_]\w{1,60}(?:(?:\??\.|->|::)[a-z_]\w{1,60}){1,9}\(/,
  // Passwords can contain brackets as well, so the whole call has to look like code.
  /(?:(?:await|new)\s+)?[a-z_]{2,60}\((?!\d)(?:[\w$.\s,:…[\]{}()=>+-]|'[^'\n]{0,80}'|"[^"\n]{0,80}"){0,60}\)(?=[\s;,.)\]}]|$)/,
];
/** Prevents a match with a value that is already redacted, or that cannot be a secret. */
const secretValue = `(?!["'\`]?\\[REDACTED|${codeValues.map(({ source }) => source).join('|')})`;

/**
 * Whether the value is only the name of a variable, such as $DB_PASSWORD. Passwords such as $ecret
 * have small letters.
 */
export const isVariable = (value: string): boolean =>
  /^["'`]?\$[A-Z_][A-Z0-9_]*[)\]}]*$/.test(value);

/** Matches a quoted value without the closing quote, which stays in the text. */
const quoted = (character: string, minLength: number) =>
  ['"', "'", '`']
    .map((quote) => `${quote}(?:(?!${quote})${character}){${minLength},500}(?=${quote})`)
    .join('|');

export interface SecretPattern {
  kind: SecretKind;
  /** The first capture group, if there is one, stays in the text. */
  shape: RegExp;
  /**
   * The second capture group is the name of the value. It decides whether the value is a secret.
   */
  isNamed?: true;
  /** Texts that do not match this skip the search with `shape`, which is slow. */
  needs?: RegExp;
}

/** The order matters: each pattern is applied to the result of the previous ones. */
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
    shape: new RegExp(`${wordStart}(Bearer)(\\s+)[A-Za-z0-9._~+/=-]{16,}`, 'gi'),
  },
  {
    kind: 'password',
    needs: /authorization/i,
    shape: new RegExp(
      `${wordStart}(Authorization${assignment}["']?(?:Basic|Token|ApiKey|Bot)\\s+)[\\w.~+/=:-]{6,}`,
      'gi',
    ),
  },
  {
    kind: 'cookie',
    needs: /cookie/i,
    shape: new RegExp(`${wordStart}(Cookie:\\s*)${secretValue}[\\w.-]+=[^\\n"']{6,}`, 'gi'),
  },
  {
    kind: 'webhook_secret',
    needs: /whsec_/,
    shape: new RegExp(`${wordStart}whsec_[\\w-]{20,}`, 'g'),
  },
  {
    kind: 'webhook_secret',
    needs: /hooks/,
    shape:
      /(\/\/hooks\.slack\.com\/services\/|\/\/discord(?:app)?\.com\/api\/webhooks\/)[\w/-]{20,}/g,
  },
  { kind: 'api_key', shape: new RegExp(`${wordStart}(?:${API_KEY_SHAPES})`, 'g') },
  {
    kind: 'password',
    needs: /:\/\//,
    // URL schemes are shorter than this limit. Without it, a text full of dots would take
    // minutes.
    shape: new RegExp(`${wordStart}([a-z][a-z0-9+.-]{0,40}://)[^\\s:@/]*:[^\\s@/]+@`, 'gi'),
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
      `${wordStart}((${passwords})${assignment})${secretValue}(?:${quoted('[^\\n]', 4)}|["'\`]?[^\\s"'\`,;]{4,})`,
      'giu',
    ),
  },
  {
    // In "My password is …", the value has to contain a digit. A plain word would only describe
    // the password.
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
      `${wordStart}((${settingName(keyNames)})${assignment})${secretValue}["'\`]?[A-Za-z0-9._~+/=-]{12,}["'\`]?`,
      'gi',
    ),
  },
  {
    // Matches lines of .env files, where everything after "=" is the value.
    kind: 'api_key',
    isNamed: true,
    shape: new RegExp(
      `${wordStart}((${notRedactedName}[A-Z][A-Z0-9_]{2,60})=)${secretValue}(?![$<{])(?:${quoted('[^\\n]', 4)}|[^\\s"'\`]{4,})`,
      'g',
    ),
  },
  {
    // Values in code are often computed and not secret. Only quoted values and those with digits
    // count.
    kind: 'api_key',
    isNamed: true,
    needs: otherNames,
    shape: new RegExp(
      `${wordStart}((${nameContaining(otherNames.source)})${assignment})${secretValue}(?:${quoted('\\S', 8)}|(?=[\\w~+/=-]{0,60}\\d)[\\w~+/=-]{12,})`,
      'gi',
    ),
  },
];
