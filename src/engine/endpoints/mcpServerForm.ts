import { asRecord, asSentText, collect, cutText, nonEmptyText, oneOf } from '../records/coerce';
import { optionalId } from '../records/workspaceFields';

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
  error?: string;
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
  /** The address with which the editing began; its secrets are hidden, so it is not sent back. */
  shownUrl?: string;
}

const hidden = '•••';

const secretWord = /key|token|secret|pass|auth|sig/i;

const vaultReference = /^vault:([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}|linked-[0-9a-f]{32})$/;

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
    error: cutText(asSentText(entry.error), 300) || undefined,
  };
}

export function mcpServerToForm(server: McpServerSettings): McpServerForm {
  const emptyRow = (key: string): McpFormRow => ({ key, value: '' });
  return {
    name: server.name,
    type: server.type,
    command: server.command ?? '',
    args: server.args.join(' '),
    url: server.url ?? '',
    env: server.envKeys.map(emptyRow),
    headers: server.headerKeys.map(emptyRow),
    shownUrl: server.url,
  };
}

/** The vault items that the form's values refer to. */
export function vaultKeysOf({ env, headers }: McpServerForm): string[] {
  const ids = [...env, ...headers].flatMap(
    ({ value }) => vaultReference.exec(value.trim())?.[1] ?? [],
  );
  return [...new Set(ids)];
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
      args: form.args.split(/\s+/).filter(Boolean).slice(0, 64),
      env: valuesOf(form.env, keptKeys),
      ...shared,
    };
  }
  const url = form.url.trim();
  const isUnchanged = mode === 'update' && url === form.shownUrl;
  return {
    name,
    type: form.type,
    url: isUnchanged ? undefined : url,
    headers: valuesOf(form.headers, keptKeys),
    ...shared,
  };
}
