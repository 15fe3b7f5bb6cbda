import { maskUrlSecrets } from '../../../src/engine/maskUrlSecrets';
import { asFields } from '../../base/http/input';
import { maskArgs } from '../../base/maskSecrets';
import type { Workspace, WorkspaceData } from '../../context';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { forgetHostKeys, formatAddress, listStoredServers } from '../computers/sshServers';
import { listServers, type Setup, updateServerState } from '../connectors/mcpServers';
import { isLocalHost } from '../networkAccess';
import { changeConfig } from './config';

interface NamedAddress {
  name: string;
  address: string;
}

/**
 * What a backup would open on this computer and in its network. Because it may have been edited,
 * all of this comes back switched off.
 */
export interface LocalAccess {
  /** MCP servers that the engine would start as programs. */
  programs: { name: string; command: string }[];
  /** MCP servers at an address of this computer or its network. */
  localServers: NamedAddress[];
  sshServers: NamedAddress[];
  /** What the bots' browser may use. */
  browser: { localNetwork: boolean; proxy: string };
}

/** Returns null for a program, and for a setup that cannot be read: it is treated as a program. */
const getUrl = (setup: Setup | null): URL | null =>
  setup && setup.type !== 'stdio' && URL.canParse(setup.url) ? new URL(setup.url) : null;

const describeCommand = (setup: Setup | null): string =>
  setup?.type === 'stdio' ? [setup.command, ...maskArgs(setup.args)].join(' ') : '';

/** Also returns the hosts of the other MCP servers, which stay on. */
export async function findLocalAccess(
  data: WorkspaceData,
): Promise<{ access: LocalAccess; publicHosts: string[] }> {
  const servers = listServers(data).map((server) => ({ ...server, url: getUrl(server.setup) }));
  const publicHosts = new Set(servers.flatMap(({ url }) => url?.hostname ?? []));
  const removeLocal = async (host: string) => {
    if (await isLocalHost(host)) publicHosts.delete(host);
  };
  await Promise.all([...publicHosts].map(removeLocal));
  const { localNetwork, proxy } = asFields(readConfigGroup(data, 'browserEngine').egress);
  const access = {
    programs: servers
      .filter(({ url }) => url === null)
      .map(({ name, setup }) => ({ name, command: describeCommand(setup) })),
    localServers: servers.flatMap(({ name, url }) =>
      url && !publicHosts.has(url.hostname) ? [{ name, address: maskUrlSecrets(url.href) }] : [],
    ),
    sshServers: listStoredServers(data)
      .filter(({ archivedAt }) => archivedAt === undefined)
      .map((server) => ({ name: server.label, address: formatAddress(server) })),
    browser: { localNetwork: localNetwork === true, proxy: String(proxy ?? '') },
  };
  return { access, publicHosts: [...publicHosts] };
}

/** Switches off what `findLocalAccess` has found, and every MCP server at any other host. */
export function closeLocalAccess(w: Workspace, publicHosts: string[]): void {
  const known = new Set(publicHosts);
  for (const { name, setup } of listServers(w)) {
    const url = getUrl(setup);
    if (!url || !known.has(url.hostname)) updateServerState(w, name, { enabled: false });
  }
  forgetHostKeys(w);
  changeConfig(w, { browserEngine: { egress: { localNetwork: false, proxy: '' } } });
}
