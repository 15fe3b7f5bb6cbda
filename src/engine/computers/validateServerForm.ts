/**
 * Validation of the server form, shared by the page and the engine. It rejects everything that a
 * shell or an SSH program could read as a command.
 */
export const signInMethods = ['ssh_agent', 'key_path', 'ssh_alias'] as const;
export type SignInMethod = (typeof signInMethods)[number];

export interface ServerForm {
  label: string;
  host: string;
  port: string;
  username: string;
  authType: SignInMethod;
  keyPath: string;
  sshAlias: string;
}

export type ServerField = keyof ServerForm;

export type FieldFault =
  | 'required'
  | 'leading_dash'
  | 'metachar'
  | 'proxycommand'
  | 'invalid_host'
  | 'invalid_port'
  | 'invalid_username'
  | 'invalid_alias'
  | 'invalid_key_path'
  | 'invalid_label'
  | 'invalid_auth';

export type FieldFaults = Partial<Record<ServerField, FieldFault>>;

export interface ServerPayload {
  label: string;
  host: string;
  port: number;
  username: string;
  authType: SignInMethod;
  keyPath?: string;
  sshAlias?: string;
}

/**
 * The class includes whitespace, so "my host" fails even after trimming. It leaves out ":", "/",
 * "@", "+", "." and "-", which IPv6 addresses and key paths need.
 */
const hasShellMetacharacter = (value: string): boolean =>
  /[\s;&|`$<>\\'"(){}[\]*?!#~^%=,]/.test(value);
const withoutBrackets = (host: string): string => host.replace(/^\[/, '').replace(/\]$/, '');

function isHost(host: string): boolean {
  const isIpv6 = /^[\da-f:.]{2,45}$/i.test(host) && host.includes(':');
  if (isIpv6) return true;
  const parts = host.split('.');
  if (parts.every((part) => /^\d+$/.test(part))) {
    return (
      parts.length === 4 && parts.every((part) => /^(0|[1-9]\d{0,2})$/.test(part) && +part < 256)
    );
  }
  // A label has 1 to 63 characters and no hyphen at either end. Empty parts fail, so "a..b" and a
  // trailing dot are rejected.
  const isLabel = (part: string) => /^[a-z\d]([a-z\d-]{0,61}[a-z\d])?$/i.test(part);
  return host.length <= 253 && parts.every(isLabel);
}

const isKeyPath = (path: string): boolean =>
  /^(~\/|\/)[\w.@+/-]{1,255}$/.test(path) && !path.split('/').includes('..');

const isLabelText = (label: string): boolean =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern rejects control characters
  label.length <= 64 && !/[\u0000-\u001f\u007f<>`$\\]/.test(label);

type Rule = (value: string) => FieldFault | null;
type TextField = Exclude<ServerField, 'port' | 'authType'>;

/**
 * Builds a rule that looks for metacharacters before it checks the format, so "a;b" gives
 * 'metachar' and not the field's own fault. `bare` changes only the text for the first test;
 * `isValid` still receives the whole value.
 */
const shellSafe =
  (isValid: (value: string) => boolean, fault: FieldFault, bare = (value: string) => value): Rule =>
  (value) => {
    if (hasShellMetacharacter(bare(value))) return 'metachar';
    return isValid(value) ? null : fault;
  };

/**
 * Only `label` skips the metacharacter test, so "Build server (EU)" is a valid label. `keyPath`
 * hides its leading "~/" from that test, because "~" would fail it.
 */
const rules: Record<TextField, Rule> = {
  label: (value) => (isLabelText(value) ? null : 'invalid_label'),
  // Brackets count as metacharacters, so they must go before both tests; otherwise "[::1]" would
  // give 'metachar'.
  host: (value) => shellSafe(isHost, 'invalid_host')(withoutBrackets(value)),
  username: shellSafe((value) => /^[a-z_][\w.-]{0,31}$/i.test(value), 'invalid_username'),
  keyPath: shellSafe(isKeyPath, 'invalid_key_path', (value) => value.replace(/^~\//, '/')),
  sshAlias: shellSafe((value) => /^[a-z\d][\w.-]{0,63}$/i.test(value), 'invalid_alias'),
};

/**
 * Stops at the first fault, so a rule never receives an empty value or one with a leading hyphen.
 */
function findFault(field: TextField, value: string): FieldFault | null {
  if (!value) return 'required';
  if (value.startsWith('-')) return 'leading_dash';
  if (/proxy\s*command/i.test(value)) return 'proxycommand';
  return rules[field](value);
}

function findPortFault(port: string): FieldFault | null {
  if (!port) return 'required';
  // The digit test must accompany the range test, because the unary plus would also turn "1e3"
  // into 1000.
  return /^\d{1,5}$/.test(port) && +port >= 1 && +port <= 65_535 ? null : 'invalid_port';
}

/** Returns either the faults by field, or the request body for the engine. */
export function validateServerForm(
  form: ServerForm,
): { faults: FieldFaults; payload: null } | { faults: null; payload: ServerPayload } {
  const { authType } = form;
  const text = (field: ServerField) => form[field].trim();
  // Only the fields that the chosen method uses are checked, so a bad key path left in the form
  // does not block 'ssh_agent'. The payload leaves out the same fields.
  const fields: TextField[] = ['label', 'host', 'username'];
  if (authType === 'key_path') fields.push('keyPath');
  if (authType === 'ssh_alias') fields.push('sshAlias');
  const found: [ServerField, FieldFault | null][] = [
    ...fields.map((field): [ServerField, FieldFault | null] => [
      field,
      findFault(field, text(field)),
    ]),
    ['port', findPortFault(text('port'))],
    ['authType', signInMethods.includes(authType) ? null : 'invalid_auth'],
  ];
  // A null fault marks a valid field. These entries must go, because `found` has entries even for
  // a valid form.
  const faults = found.filter(([, fault]) => fault !== null);
  if (faults.length > 0) return { faults: Object.fromEntries(faults), payload: null };
  return {
    faults: null,
    payload: {
      label: text('label'),
      host: withoutBrackets(text('host')),
      port: Number(text('port')),
      username: text('username'),
      authType,
      ...(authType === 'key_path' && { keyPath: text('keyPath') }),
      ...(authType === 'ssh_alias' && { sshAlias: text('sshAlias') }),
    },
  };
}

/** Checks the fingerprint of an SSH host key in the format of OpenSSH. */
export const isFingerprint = (value: unknown): value is string =>
  typeof value === 'string' &&
  (/^SHA256:[A-Za-z\d+/]{43}=?$/.test(value) || /^MD5:([\da-f]{2}:){15}[\da-f]{2}$/i.test(value));
