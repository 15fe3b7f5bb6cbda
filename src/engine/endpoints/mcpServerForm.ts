import { maskUrlSecrets } from '../maskUrlSecrets';
import { asRecord, asSentText, collect, nonEmptyText, oneOf } from '../records/coerce';
import { optionalId } from '../records/workspaceFields';
import { cutText } from '../shortenText';

export interface McpTool {
  name: string;
  description: string;
}

export const readMcpTools = (tools: unknown): McpTool[] =>
  collect(tools, (tool) => {
    const name = nonEmptyText(asRecord(tool).name);
    return name === null
      ? null
      : { name, description: asSentText(asRecord(tool).description) ?? '' };
  });

/**
 * A server that the user added, as the settings show it. It contains the names of secrets, never
 * their values.
 */
export interface McpServerSettings {
  name: string;
  type: McpTransport;
  args: string[];
  command?: string;
  /** Secrets in the URL are masked. */
  url?: string;
  enabled: boolean;
  envKeys: string[];
  headerKeys: string[];
  status?: string;
  /** The server requires the user to sign in. */
  needsSignIn?: true;
  /** The server requires a key, and the saved key is missing or wrong. */
  needsKey?: true;
  error?: string;
  /** Absent until the server has listed its tools. */
  tools?: McpTool[];
}

export type McpTransport = 'http' | 'sse' | 'stdio';

export interface McpFormRow {
  key: string;
  /** Empty for a saved key: the stored value is kept. */
  value: string;
}

export interface McpServerForm {
  name: string;
  type: McpTransport;
  command: string;
  args: string;
  url: string;
  env: McpFormRow[];
  headers: McpFormRow[];
  /** The values when editing started. The form sends only fields that differ from them. */
  saved?: { url?: string; args: string[] };
}

export const EMPTY_MCP_SERVER_FORM: McpServerForm = {
  name: '',
  type: 'http',
  command: '',
  args: '',
  url: '',
  env: [],
  headers: [],
};

/** Prefix for the id of a vault item, which is used in place of a value. */
export const VAULT_PREFIX = 'vault:';

export const VAULT_REF_RE = /^(?:[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}|linked-[0-9a-f]{32})$/;

function detectTransport(type: unknown, url: string | null, command: string | null): McpTransport {
  return oneOf(type, ['sse', 'http']) ?? (url !== null && command === null ? 'http' : 'stdio');
}

const readKeyNames = (values: unknown, names: unknown): string[] =>
  [...new Set([...Object.keys(asRecord(values)), ...collect(names, String)])].slice(0, 64);

export function normalizeMcpServer(value: unknown): McpServerSettings | null {
  const entry = asRecord(value);
  const name = nonEmptyText(entry.name);
  if (name === null) return null;
  const url = nonEmptyText(entry.url);
  const command = nonEmptyText(entry.command);
  return {
    name,
    type: detectTransport(entry.type, url, command),
    args: collect(entry.args, String, 64),
    command: command ?? undefined,
    url: url === null ? undefined : maskUrlSecrets(url),
    enabled: entry.enabled !== false,
    envKeys: readKeyNames(entry.env, entry.envKeys),
    headerKeys: readKeyNames(entry.headers, entry.headerKeys),
    status: optionalId(entry.status),
    needsSignIn: entry.auth === 'required' || undefined,
    needsKey: entry.auth === 'key' || undefined,
    error: cutText(asSentText(entry.error), 300) || undefined,
    tools: Array.isArray(entry.tools) ? readMcpTools(entry.tools) : undefined,
  };
}

const formatArgs = (args: readonly string[]) => args.join(' ');

export function mcpServerToForm(server: McpServerSettings): McpServerForm {
  const emptyRow = (key: string): McpFormRow => ({ key, value: '' });
  return {
    name: server.name,
    type: server.type,
    command: server.command ?? '',
    args: formatArgs(server.args),
    url: server.url ?? '',
    env: server.envKeys.map(emptyRow),
    headers: server.headerKeys.map(emptyRow),
    saved: { url: server.url, args: server.args },
  };
}

/** Returns the ids of the vault items that the form refers to. */
export function vaultKeysOf({ env, headers }: McpServerForm): string[] {
  const ids = [...env, ...headers]
    .map(({ value }) => value.trim())
    .filter((value) => value.startsWith(VAULT_PREFIX))
    .map((value) => value.slice(VAULT_PREFIX.length));
  return [...new Set(ids.filter((id) => VAULT_REF_RE.test(id)))];
}

/** Maps each key to its new value, or to `true` if the engine has to keep the stored value. */
function buildValues(
  rows: readonly McpFormRow[],
  keptKeys: readonly string[],
): Record<string, string | true> | undefined {
  const entries = rows
    .map(({ key, value }) => [key.trim(), value || (true as const)] as const)
    .filter(([key, value]) => key !== '' && (value !== true || keptKeys.includes(key)));
  return entries.length > 0 ? Object.fromEntries(entries) : undefined;
}

/** Splits the typed arguments at spaces. Known arguments that contain spaces stay whole. */
function parseArgs({ args: text, saved }: McpServerForm): string[] {
  const known = saved?.args ?? [];
  if (text === formatArgs(known)) return known;
  const args: string[] = [];
  for (let rest = text.trim(); rest !== '' && args.length < 64; ) {
    const knownArg = known.find((arg) => /\s/.test(arg) && `${rest} `.startsWith(`${arg} `));
    const next = knownArg ?? rest.replace(/\s.*/s, '');
    args.push(next);
    rest = rest.slice(next.length).trim();
  }
  return args;
}

/**
 * Returns the URL to store. Returns undefined if the user has not changed it, because the engine
 * then keeps its own URL with all secrets.
 */
export function getChangedUrl({ url, saved }: McpServerForm): string | undefined {
  const typed = url.trim();
  return typed === saved?.url ? undefined : typed;
}

const originOf = (address = '') => (URL.canParse(address) ? new URL(address).origin : address);

/**
 * True if the URL leads to another origin. Saved secrets must not be sent there, so the user has
 * to enter them again.
 */
export const hasNewOrigin = (form: McpServerForm): boolean =>
  form.type !== 'stdio' &&
  form.saved?.url !== undefined &&
  originOf(getChangedUrl(form) ?? form.saved.url) !== originOf(form.saved.url);

/** Builds the request body that saves the form. Undefined fields are not sent. */
export function buildMcpServerBody(
  form: McpServerForm,
  isEnabled: boolean,
  mode: 'create' | 'update' = 'create',
  savedKeys: readonly string[] = [],
): Record<string, unknown> {
  const keptKeys = mode === 'update' ? savedKeys : [];
  const vaultKeys = vaultKeysOf(form);
  const shared = {
    enabled: isEnabled,
    vaultKeys: vaultKeys.length > 0 ? vaultKeys : undefined,
  };
  const name = mode === 'create' ? form.name.trim() : undefined;
  if (form.type === 'stdio') {
    return {
      name,
      command: form.command.trim(),
      args: parseArgs(form),
      env: buildValues(form.env, keptKeys),
      ...shared,
    };
  }
  return {
    name,
    type: form.type,
    url: getChangedUrl(form),
    headers: buildValues(form.headers, keptKeys),
    ...shared,
  };
}
