import { asRecord, asSentText, collect, cutText, nonEmptyText, oneOf } from '../records/coerce';
import { optionalId } from '../records/workspaceFields';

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

/** A server of the user's own as the settings show it: the names of its secrets, never a value. */
export interface McpServerSettings {
  name: string;
  type: McpTransport;
  args: string[];
  command?: string;
  /** With its secrets hidden. */
  url?: string;
  enabled: boolean;
  envKeys: string[];
  headerKeys: string[];
  status?: string;
  /** It answers only to people who have signed in to it. */
  needsSignIn?: true;
  /** It answers only to whoever has its key, and was given none or a wrong one. */
  needsKey?: true;
  error?: string;
  /** What it can do, once it was asked. */
  tools?: McpTool[];
}

export type McpTransport = 'http' | 'sse' | 'stdio';

export interface McpFormRow {
  key: string;
  /** Empty in the row of a saved key: the stored value stays. */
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
  /** With what the editing began. What stays as it was shown changes nothing in the engine. */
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

const hidden = '•••';

const secretWord = /key|token|secret|pass|auth|sig/i;

/** Stands before the id of a vault item, in the place of the value itself. */
export const VAULT_PREFIX = 'vault:';

export const VAULT_REF_RE = /^(?:[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}|linked-[0-9a-f]{32})$/;

/** An address as it may be shown: without sign-in data and without the values of secrets. */
export function maskUrlSecrets(address: string): string {
  if (!URL.canParse(address)) return address.replace(/\/\/[^@/]+@/, '//');
  const url = new URL(address);
  url.username = '';
  url.password = '';
  for (const name of new Set(url.searchParams.keys())) {
    if (secretWord.test(name)) url.searchParams.set(name, hidden);
  }
  return url.href.replaceAll(encodeURIComponent(hidden), hidden);
}

export const hasHiddenSecret = (address: string): boolean =>
  address.includes(hidden) || address.includes(encodeURIComponent(hidden));

function transportOf(type: unknown, url: string | null, command: string | null): McpTransport {
  return oneOf(type, ['sse', 'http']) ?? (url !== null && command === null ? 'http' : 'stdio');
}

const keyNames = (values: unknown, names: unknown): string[] =>
  [...new Set([...Object.keys(asRecord(values)), ...collect(names, String)])].slice(0, 64);

export function normalizeMcpServer(value: unknown): McpServerSettings | null {
  const entry = asRecord(value);
  const name = nonEmptyText(entry.name);
  if (name === null) return null;
  const url = nonEmptyText(entry.url);
  const command = nonEmptyText(entry.command);
  return {
    name,
    type: transportOf(entry.type, url, command),
    args: collect(entry.args, String, 64),
    command: command ?? undefined,
    url: url === null ? undefined : maskUrlSecrets(url),
    enabled: entry.enabled !== false,
    envKeys: keyNames(entry.env, entry.envKeys),
    headerKeys: keyNames(entry.headers, entry.headerKeys),
    status: optionalId(entry.status),
    needsSignIn: entry.auth === 'required' || undefined,
    needsKey: entry.auth === 'key' || undefined,
    error: cutText(asSentText(entry.error), 300) || undefined,
    tools: Array.isArray(entry.tools) ? readMcpTools(entry.tools) : undefined,
  };
}

const shownArgs = (args: readonly string[]) => args.join(' ');

export function mcpServerToForm(server: McpServerSettings): McpServerForm {
  const emptyRow = (key: string): McpFormRow => ({ key, value: '' });
  return {
    name: server.name,
    type: server.type,
    command: server.command ?? '',
    args: shownArgs(server.args),
    url: server.url ?? '',
    env: server.envKeys.map(emptyRow),
    headers: server.headerKeys.map(emptyRow),
    saved: { url: server.url, args: server.args },
  };
}

/** The vault items that the form's values refer to. */
export function vaultKeysOf({ env, headers }: McpServerForm): string[] {
  const ids = [...env, ...headers]
    .map(({ value }) => value.trim())
    .filter((value) => value.startsWith(VAULT_PREFIX))
    .map((value) => value.slice(VAULT_PREFIX.length));
  return [...new Set(ids.filter((id) => VAULT_REF_RE.test(id)))];
}

/** Key to value, or to true where the engine shall keep what it has stored. */
function valuesOf(
  rows: readonly McpFormRow[],
  keptKeys: readonly string[],
): Record<string, string | true> | undefined {
  const entries = rows
    .map(({ key, value }) => [key.trim(), value || (true as const)] as const)
    .filter(([key, value]) => key !== '' && (value !== true || keptKeys.includes(key)));
  return entries.length > 0 ? Object.fromEntries(entries) : undefined;
}

/** Shown in one line, an argument with a blank looks like two: only new text is divided. */
function argsOf({ args: text, saved }: McpServerForm): string[] {
  const known = saved?.args ?? [];
  if (text === shownArgs(known)) return known;
  const args: string[] = [];
  for (let rest = text.trim(); rest !== '' && args.length < 64; ) {
    const whole = known.find((arg) => /\s/.test(arg) && `${rest} `.startsWith(`${arg} `));
    const next = whole ?? rest.replace(/\s.*/s, '');
    args.push(next);
    rest = rest.slice(next.length).trim();
  }
  return args;
}

/** The address as it is to be stored; none where the engine has it, with the secrets in it. */
export function newUrlOf({ url, saved }: McpServerForm): string | undefined {
  const typed = url.trim();
  return typed === saved?.url ? undefined : typed;
}

const originOf = (address = '') => (URL.canParse(address) ? new URL(address).origin : address);

/** What was saved for one server goes to no other: its values have to be typed again. */
export const leadsElsewhere = (form: McpServerForm): boolean =>
  form.type !== 'stdio' &&
  form.saved?.url !== undefined &&
  originOf(newUrlOf(form) ?? form.saved.url) !== originOf(form.saved.url);

/** The request that saves the form. Members that are undefined are not sent. */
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
      args: argsOf(form),
      env: valuesOf(form.env, keptKeys),
      ...shared,
    };
  }
  return {
    name,
    type: form.type,
    url: newUrlOf(form),
    headers: valuesOf(form.headers, keptKeys),
    ...shared,
  };
}
