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

/** True if the service needs no input, only the user's consent on its own page. */
export const isOneClickOAuth = (spec: ConnectorSpec): boolean =>
  spec.authMode === 'oauth_dcr' &&
  !spec.regions?.length &&
  !spec.key &&
  !spec.mint &&
  !spec.oauthApp &&
  (spec.url?.startsWith('https://') ?? false);

interface OpenOptions {
  canReturn?: boolean;
  open?: (url: string, target: string, features: string) => unknown;
  assign?: (url: string) => void;
}

/**
 * Opens the provider's sign-in page. Inside an app it opens in a new window, because apps have no
 * Back button.
 */
export function openProviderUrl(
  url: string,
  {
    canReturn = !isInsideApp(),
    open = (...page) => window.open(...page),
    assign = (page) => window.location.assign(page),
  }: OpenOptions = {},
): void {
  if (!/^https?:\/\//i.test(url)) return;
  if (canReturn) assign(url);
  else open(url, '_blank', 'noopener,noreferrer');
}

/**
 * Starts the sign-in to a server that is already set up. Enables the server if it needs no
 * sign-in.
 */
export async function signInToServer(
  workspace: ConnectorWorkspace,
  serverId: string,
  noSignInPageError: string,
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
    : { kind: 'error', error: noSignInPageError };
}

/**
 * Adds the service as an MCP server and starts its sign-in. Rejects if the engine returns an
 * error.
 */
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

/**
 * Starts the sign-in to a Google app. Returns "fallback" if the engine has no server for the app.
 */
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
