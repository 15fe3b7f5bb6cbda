import type { ConnectorSpec } from '../../engine/connectors/types';
import { startMcpSignIn } from '../../engine/endpoints/connections';
import { isInsideApp } from '../../shell/device/probe';
import { autoEnablePendingServers } from './autoEnable';
import type { ConnectorWorkspace } from './connectorWorkspace';
import { findMcpServerByName } from './findConnector';
import { markPendingOAuth } from './pendingOAuth';
import { buildConnectorRegistration } from './registration';
import { saveRegistration } from './saveRegistration';

export type OneClickResult =
  { kind: 'redirect'; url: string } | { kind: 'enabled' } | { kind: 'error'; error: string };

/** The service asks for nothing but the user's "yes" on its own page. */
export const isOneClickOAuth = (spec: ConnectorSpec): boolean =>
  spec.authMode === 'oauth_dcr' &&
  !spec.regions?.length &&
  !spec.key &&
  !spec.mint &&
  !spec.oauthApp &&
  (spec.url?.startsWith('https://') ?? false);

interface ProviderPage {
  hasWayBack?: boolean;
  open?: (url: string, target: string, features: string) => unknown;
  assign?: (url: string) => void;
}

/** Leaves for the provider's page. Where no way leads back, it gets a window of its own. */
export function openProviderUrl(
  url: string,
  {
    hasWayBack = !isInsideApp(),
    open = (...page) => window.open(...page),
    assign = (page) => window.location.assign(page),
  }: ProviderPage = {},
): void {
  if (!/^https?:\/\//i.test(url)) return;
  if (hasWayBack) assign(url);
  else open(url, '_blank', 'noopener,noreferrer');
}

/** Signs in to a server that is known to the engine; one that needs no sign-in is switched on. */
export async function signInToServer(
  workspace: ConnectorWorkspace,
  serverId: string,
  withoutPage: string,
): Promise<OneClickResult> {
  const { engine, settingsStore } = workspace;
  markPendingOAuth(serverId);
  const { authorizationUrl } = await startMcpSignIn(engine.api, serverId);
  if (authorizationUrl) return { kind: 'redirect', url: authorizationUrl };
  const servers = (await settingsStore.loadMcpServers()) ?? settingsStore.get().mcpServers;
  const enabled = await autoEnablePendingServers(workspace, servers);
  const isOn = servers.some((server) => server.id === serverId && server.enabled);
  return isOn || enabled.includes(serverId)
    ? { kind: 'enabled' }
    : { kind: 'error', error: withoutPage };
}

/** Registers the service and begins its sign-in. Rejects when the engine refuses a call. */
export async function connectOneClick(
  spec: ConnectorSpec,
  workspace: ConnectorWorkspace,
): Promise<OneClickResult> {
  if (!isOneClickOAuth(spec)) return { kind: 'error', error: 'not_one_click' };
  const built = await buildConnectorRegistration(spec, {});
  if (!built.ok) return { kind: 'error', error: built.error };
  await saveRegistration(workspace, built.registration);
  return signInToServer(
    workspace,
    spec.id,
    'Провайдер не вернул страницу входа. Попробуйте ещё раз.',
  );
}

/** The same for an app of Google. Without a server for it the catalogue offers another way. */
export async function connectGoogleApp(
  tileId: string,
  workspace: ConnectorWorkspace,
): Promise<OneClickResult | { kind: 'fallback' }> {
  const { settingsStore } = workspace;
  const server =
    findMcpServerByName(settingsStore.get().mcpServers, tileId) ??
    findMcpServerByName((await settingsStore.loadMcpServers()) ?? [], tileId);
  if (!server) return { kind: 'fallback' };
  return signInToServer(
    workspace,
    server.id,
    'Google не вернул страницу входа. Попробуйте ещё раз.',
  );
}
