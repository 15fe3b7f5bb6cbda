// Finds files with passwords or keys, by their names and by their texts.

/** Program code is about passwords; all other files with such names hold them. */
const code =
  '(astro|c|cpp|cs|css|erb|go|h|html?|ipynb|java|kt|php|py|rb|rs|s[ac]ss|sh|sql|svelte|swift|vue|[cm]?[jt]sx?)';
const data = '(\\.(csv|docx?|ini|json|odt|pdf|toml|txt|xlsx?|ya?ml))?';
const passwords = '(passwords|passwörter|пароли)';
/** Files that hold passwords or keys by their names. Folders with such names are open. */
const passwordFile = new RegExp(
  `^\\.?(${[
    // "Passwords for everything.txt" and "Family passwords.txt", but not "How passwords leak.txt"
    `(?!.*\\.${code}$)((all|my|alle|meine|все|мои)\\P{L}+)?${passwords}(\\P{L}.*)?`,
    `(?!.*\\.${code}$).*\\P{L}${passwords}\\P{L}*(copy|kopie|копия)?\\P{L}*(\\.\\w+)?`,
    `(credentials|secrets|passwd|logins)${data}|client_secret.*\\.json`,
    `((my|meine?|мой)\\P{L}+)?(password|passwort|пароль)(\\P{L}*liste?)?${data}`,
    // A program stores its token alone, never in a table or a letter.
    'token(\\.(json|pickle|txt))?',
    '(credentials|secrets)\\.(dev|local|prod|production|staging)\\.(json|ya?ml)|[\\w.-]+\\.tfvars',
    '.*(_credentials|accesskeys)\\.csv|.*\\.(1pif|1pux|enpassdb|env|jks|kdbx?|keystore|p12|pfx|psafe3|tfstate(\\.\\d+)?)',
    '(master|production)\\.key|wp-config\\.php|kubeconfig|_netrc|g?shadow',
  ].join('|')})(~|\\.(bak|backup|old|orig|save))*$`,
  'u',
);

/** Returns whether a file holds passwords by its path, given as its names in lower case. */
export function isPasswordFile(names: string[]): boolean {
  // Macs often store "ö" as "o" with two dots.
  const name = names.at(-1)?.normalize() ?? '';
  const isTranslation =
    names.some((one) => /^(i18n|locales?|translations)$/.test(one)) &&
    /^passwords?\b.*\.(json|ya?ml)$/.test(name);
  return !isTranslation && passwordFile.test(name);
}

/**
 * A long value with digits behind a word for a key: right behind it, as in settings, or in quotation marks in
 * the same statement, whatever stands between. There, names such as "new-password-12" are frequent, so the
 * value needs digits in two places.
 */
const namedToken =
  /(?<![\w+/-])(?=[\w+/-]{0,30}\d[\w+/-]{0,30}\d)(?=([\w+/-]{16}[^\s"'`<>,;)}\]\\]{0,80}))(?<=((?<!(page|sync|continuation)[-_]?)token|secret|(access|account|api|private|secret)[-_]?key|password|pwd|authorization)(["']?\s?[:=]\s{0,20}["']?|((?!s)[^\n;}]{0,80}|",\s{0,20})["'`>](?=[^\d"'`]{0,40}\d+[^\d\s"'`]{1,40}\d))(bearer |basic |token )?)/gi;
/** The beginning of what often stands in the place of a token */
const harmlessValues = [
  // The call of a function, and the path of a file
  /^(\w+\(|\/\w{1,9}\/)/,
  // Words and numbers, as in "spacing-100-large"
  /^(?=.*[a-z])([a-z]+|\d+)([-_/.]([a-z]+|\d+))*$/i,
  // A public key
  /^(AIza|pk_)/,
  // Examples: "your-token-1", and those of JWT, OpenAPI, Ethereum, AWS and one-time codes
  /^([\w+/-]{0,30}[-_+/])?(test|example|dummy|your)(?![a-z])/i,
  /^(eyJ\w+\.eyJzdWIiOiIxMjM0NTY3ODkw|3fa85f64-5717-|(0x)?ac0974bec39a17e3|wJalrXUtnFEMI|JBSWY3DP)/,
];
const hasNamedToken = (text: string): boolean =>
  Array.from(text.matchAll(namedToken)).some(
    ([, value = '']) => !harmlessValues.some((one) => one.test(value)),
  );

/** Code and instructions often mention the marks of a key without a key between them. */
const secretTexts = [
  /-----BEGIN (?![\w ]{0,20}public)[\w ]{0,20}key( block| v\d)?-----(?=[\s\S]{0,200}([\w+/]{40}|[\da-f]{32}\s))/i,
  /-----END (?![\w ]{0,20}public)[\w ]{0,20}key(?<=([\w+/]{40}|[\da-f]{32}\s)[\s\S]{0,130})/i,
  // Keys of AWS, but not those in its instructions
  /\b(AKIA|ASIA)(?!\w*EXAMPLE)[A-Z\d]{16}\b(?=[\s\S]{0,100}?[\w+/]{40})/,
  // What a browser or a password manager has saved: the first line of a table, or an entry
  /^(?=["\w ,;\t]*\b(url|login_uri|web ?site)\b)["\w ,;\t]*(password|pwd)"?([,;\t]|\r?\n)/i,
  /^"?title"?(,"?field"?,"?value"?){2}/i,
  /"uri": ?"[^"]*"[\s}\]]*,\s*"username": ?"[^"]*",\s*"password": ?"[^"]/,
  /"password": ?"[^"]+",\s*"urls": ?\[/,
  /"sensitive": ?1,\s*"type": ?"password"[^{}]{0,300}"value": ?"[^"]/,
  /^Login name:[^\n]*\nLogin:[^\n]*\nPassword: ?[^\s]/m,
  /<Pass encoding="base64">[^<]|"designation": ?"password"/,
  // A password beside its name in XML: in KeePass, profiles of Apple, Wi-Fi and the setup of Windows
  /<key>\w{0,30}password<\/key>\s*<(value|string|data)\b[^>]{0,80}>[^<$]|<keyMaterial>[^<$]/i,
  /<\w{0,30}password>\s*(<value>)?(?!(admin|changeme|demo|example|pass|password|secret|test|user)\d{0,4}<)(?=[^\s<]{0,80}\d)[^\s<$%{]{6}/i,
  // What Tolva prints, which a log of the system or of a container keeps: it lets whoever reads it in
  /#code=([A-Z\d]{4}-?){2}|Email to \S{1,99}@\S{1,99} \(not sent/,
  // What one-time codes are made of, except in the usual example
  /\bsecret["']?\s?[:=]\s?["']?(?!JBSWY3DP)[A-Z2-7]{16}|otpauth-migration:\/\/offline\?data=\w/,
  // Docker keeps names with passwords in Base64, too short for `decodeTexts()`.
  /"auths": ?\{[^{}]{0,300}\{[^{}]{0,300}"auth": ?"[\w+/]{6}/,
  // The tokens of large services begin like this
  /\b(gh[opsu]_|github_pat_|glpat-|xox[abps]-|sk-(ant-|proj-)?|[rs]k_live_|npm_|hf_|ntn_|SG\.|ya29\.|GOCSPX-|\d{8,10}:AA)(?=\w*\d)[\w-]{22}/,
  /^# (Netscape )?HTTP Cookie File/,
  // A private key for the web
  /^(?=[\s\S]*"kty")[\s\S]*"d": ?"[\w-]{40}/,
  /^PuTTY-User-Key-File|AGE-SECRET-KEY-1|(^PrivateKey ?=|client-key-data:) ?[\w+/]{40}/m,
  // A Kubernetes secret. Its values are in Base64 and can be short.
  /^[-\s]*apiVersion: ?v1\b(?=[\s\S]*\nkind: ?Secret\s)[\s\S]*\ndata:\s+[\w.-]+: ?["']?[\w+/]{8}/,
  // A password in an address, but no variable, no word for one, and not the user's name again
  /:\/\/([^\s:@/"'`<>]{0,80}):(?![$*%x•.]|(\1|[a-z_-]{0,30}(admin|changeme|demo|dev|example|guest|key|pass(word|wd)?|postgres|pw|pwd|root|secret|test|token|user))\d{0,4}@)[^\s@/"'`<>(){}[\]\\]{4,200}@/i,
];

/**
 * Private keys in binary form, by the first bytes: those of PKCS #1, #8 and #12 and of curves, also encrypted,
 * and those of OpenPGP
 */
const binaryKeys = [
  /^30(82.{4}|81..|..)(02010[013](02|04|30)|30(8.)?..06..2a864886f70d010[5c])/,
  /^(94..|95.{4}|c5(ff.{8}|[cd].{3}|..))0[3-6].{8}[01]/,
];

function isBinaryKey(text: string): boolean {
  const beginning = Buffer.from(text.slice(0, 20), 'latin1').toString('hex');
  return binaryKeys.some((one) => one.test(beginning));
}

/** A long run of Base64. Mails and certificates break it into lines, and JSON writes these as `\n`. */
const encodedText = /(?<![\w+/-])[\w+/-]{24,}((?<=[\w+/-]{60})(\\r)?(\\n|\s)\s{0,20}[\w+/-]+)*/g;
/** In bytes. Pictures and hashes soon hold a byte that no text has. */
const CHECKED_BEGINNING = 66;

function isTextOrKey(encoded: string): boolean {
  const beginning = Buffer.from(encoded.slice(0, (CHECKED_BEGINNING / 3) * 4), 'base64');
  const isText = beginning.every((byte) => byte >= 32 || [0, 9, 10, 13].includes(byte));
  return isText || isBinaryKey(beginning.toString('latin1'));
}

/** Returns the texts and binary keys that stand in a text in Base64. */
function decodeTexts(text: string, isRest: boolean): string[] {
  return Array.from(text.matchAll(encodedText)).flatMap(({ 0: found, index }) => {
    const run = found.replace(/\\[rn]/g, '');
    // The rest of a text can begin within a group of four characters.
    const starts = isRest && index === 0 ? [0, 1, 2, 3] : [0];
    return starts
      .map((start) => run.slice(start))
      .filter(isTextOrKey)
      .map((one) => Buffer.from(one, 'base64').toString('latin1'));
  });
}

/** Leaves out bytes that only tell the encoding: Windows often saves a text with two bytes for each letter. */
const toLetters = (text: string): string =>
  text.replace(/^[\ufeff\ufffd\xef\xbb\xbf\xff\xfe]+|\0/g, '');

function matchesSecret(text: string, isRest = false): boolean {
  // A line in the middle of a text is not its heading.
  const letters = isRest ? `.${toLetters(text)}` : toLetters(text);
  return (
    (!isRest && isBinaryKey(text)) ||
    hasNamedToken(letters) ||
    secretTexts.some((one) => one.test(letters))
  );
}

/**
 * Returns whether a text contains keys or saved passwords, which are closed under any name, also in Base64.
 * With `isRest`, the text is only the rest of a longer one.
 */
export const hasSecrets = (text: string, isRest = false): boolean =>
  matchesSecret(text, isRest) ||
  decodeTexts(toLetters(text), isRest).some((one) => matchesSecret(one));
