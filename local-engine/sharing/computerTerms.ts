import { ALWAYS_CLOSED, MAX_LENT_APPS, MAX_LENT_FOLDERS } from '../../src/engine/lentComputer';
import { maskUrlSecrets } from '../../src/engine/maskUrlSecrets';
import { type Fields, type Input, isRecord } from '../base/http/input';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';
import { formatAddress, type SshServer } from '../integrations/computers/sshServers';
import { listServers, type McpServer } from '../integrations/connectors/mcpServers';
import { findVaultItems } from '../integrations/connectors/vaultValues';
import { decryptSecret, listSecrets } from '../workspaces/vault/secrets';

/**
 * What a guest's bot may do on the owner's computer. Passwords, keys, deleting files and a free
 * terminal are never allowed.
 */
export interface ComputerTerms {
  files: { mode: 'read_only' | 'read_write'; folders: string[] } | null;
  /**
   * What `getServerId()` returned for the computer with the folders. Invites from earlier versions get it
   * when their folders are next used.
   */
  serverId?: string | null;
  browser: 'browse' | 'act' | null;
  /** Names of connected services. */
  apps: string[];
  /**
   * What `hashSetup()` returned for each of them when it was lent, by its name in lower case. If it was not
   * connected then, its first use decides.
   */
  appSetups?: Record<string, string>;
  hasLocalAi: boolean;
  /** Whether the owner must approve each change. */
  asksFirst: boolean;
}

const readTexts = (value: unknown, max: number): string[] =>
  (Array.isArray(value) ? value : [])
    .filter((one): one is string => typeof one === 'string' && one.trim() !== '')
    .map((one) => one.trim().slice(0, 200))
    .slice(0, max);

export function readComputerTerms({ fields }: Input): ComputerTerms {
  const readEnabled = (name: string): Fields | null => {
    const scope = fields[name];
    return isRecord(scope) && scope.enabled === true ? scope : null;
  };
  const [files, browser, apps] = [
    readEnabled('files'),
    readEnabled('browser'),
    readEnabled('apps'),
  ];
  return {
    files: files && {
      mode: files.access === 'read_write' ? 'read_write' : 'read_only',
      folders: readTexts(files.folders, MAX_LENT_FOLDERS),
    },
    browser: browser && (browser.mode === 'act' ? 'act' : 'browse'),
    apps: readTexts(apps?.allowed, MAX_LENT_APPS),
    hasLocalAi: readEnabled('local_ai_subscriptions') !== null,
    asksFirst: fields.approval_mode !== 'trusted',
  };
}

/**
 * Returns what names a server in loans, or null for this computer. Its owner can edit the address, and the
 * same paths lead to other files then.
 */
export const getServerId = (server: SshServer | undefined): string | null =>
  server ? formatAddress(server) : null;

/**
 * A variable or the path of an address can also lead to other data, such as another database. An address in the
 * vault counts without its password, which may be renewed.
 */
export function hashSetup(owner: Workspace, { setup }: McpServer): string {
  const text = JSON.stringify(setup);
  const known = new Set(listSecrets(owner, 'secret').map(({ id }) => id));
  const addresses = findVaultItems(`${text}`)
    .filter((id) => known.has(id))
    .map((id) => decryptSecret(owner, 'secret', id))
    .filter((value) => value.includes('://'))
    .map(maskUrlSecrets);
  return hashOf(JSON.stringify([text, addresses]));
}

/** Adds what the names of the lent programs mean now, unless it is known already. */
export function addAppSetups(owner: Workspace, terms: ComputerTerms): ComputerTerms {
  const names = terms.apps.map((name) => name.toLowerCase());
  const appSetups = { ...terms.appSetups };
  for (const server of listServers(owner)) {
    const name = server.name.toLowerCase();
    if (!server.setup || !names.includes(name)) continue;
    // Earlier versions left out the addresses in the vault.
    const earlierHash = hashOf(JSON.stringify(server.setup));
    if ([undefined, earlierHash].includes(appSetups[name]))
      appSetups[name] = hashSetup(owner, server);
  }
  return { ...terms, appSetups };
}

export const describeComputerTerms = (terms: ComputerTerms) => ({
  version: 1,
  files: {
    enabled: terms.files !== null,
    access: terms.files?.mode ?? 'read_only',
    folders: terms.files?.folders ?? [],
  },
  browser: { enabled: terms.browser !== null, mode: terms.browser ?? 'browse' },
  apps: { enabled: terms.apps.length > 0, allowed: terms.apps, free_terminal: false },
  local_ai_subscriptions: { enabled: terms.hasLocalAi },
  approval_mode: terms.asksFirst ? 'ask_before_changes' : 'trusted',
  always_closed: ALWAYS_CLOSED,
});
