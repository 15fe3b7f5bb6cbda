import type { OAuthDiscoveryState } from '@modelcontextprotocol/sdk/client/auth.js';
import type { OAuthClientInformationMixed } from '@modelcontextprotocol/sdk/shared/auth.js';
import { loopbackCallbackUrl } from '../../../src/engine/connectors/oauthCallback';
import type { Workspace } from '../../context';
import { type AddressSetup, findServer, readSealed } from './mcpServers';
import { fetchNamedBy } from './namedAddresses';
import { clientMetadata } from './oauthFlow';
import { ServerFailure } from './serverFailure';
import { resolveValues } from './vaultValues';

/** Sends an unauthenticated request to see which sign-in the server asks for. */
async function probeServer(send: typeof fetch, { type, url, headers }: AddressSetup, w: Workspace) {
  const { extractWWWAuthenticateParams } = await import('@modelcontextprotocol/sdk/client/auth.js');
  const accept = type === 'sse' ? 'text/event-stream' : 'application/json, text/event-stream';
  const { LATEST_PROTOCOL_VERSION } = await import('@modelcontextprotocol/sdk/types.js');
  const params = {
    protocolVersion: LATEST_PROTOCOL_VERSION,
    capabilities: {},
    clientInfo: { name: 'tolva', version: '1' },
  };
  const message = { jsonrpc: '2.0', id: 0, method: 'initialize', params };
  const response = await send(url, {
    method: type === 'sse' ? 'GET' : 'POST',
    headers: { 'content-type': 'application/json', accept, ...resolveValues(w, headers) },
    body: type === 'sse' ? undefined : JSON.stringify(message),
  });
  await response.body?.cancel();
  return { isRefused: response.status === 401, ...extractWWWAuthenticateParams(response) };
}

const isNoResponse = (error: unknown): boolean =>
  error instanceof TypeError ||
  error instanceof ServerFailure ||
  (error as Error).name === 'TimeoutError';

/**
 * The default OAuth endpoints of MCP revision 2025-03-26, for servers that do not announce
 * theirs.
 */
const getDefaultEndpoints = (
  origin: string,
): OAuthDiscoveryState['authorizationServerMetadata'] => ({
  issuer: origin,
  authorization_endpoint: `${origin}/authorize`,
  token_endpoint: `${origin}/token`,
  registration_endpoint: `${origin}/register`,
  response_types_supported: ['code'],
});

/** Tries to register at the default endpoint. A server without that endpoint needs a key. */
async function tryToRegister(
  origin: string,
  redirectUri: string,
  fetchFn: typeof fetch,
): Promise<OAuthClientInformationMixed | undefined> {
  const { registerClient } = await import('@modelcontextprotocol/sdk/client/auth.js');
  const options = { clientMetadata: clientMetadata(redirectUri), fetchFn };
  try {
    return { ...(await registerClient(origin, options)), issuer: origin };
  } catch (error) {
    if (isNoResponse(error)) throw error;
    return undefined;
  }
}

/**
 * Finds out whether a server refuses access and where to sign in. Some servers do not announce
 * their sign-in, so it is only found by registering there. `client` is then the result of that
 * registration.
 */
export async function discoverAuth(
  w: Workspace,
  setup: AddressSetup,
  redirectUri = loopbackCallbackUrl(setup.url),
) {
  const { discoverOAuthServerInfo } = await import('@modelcontextprotocol/sdk/client/auth.js');
  const fetchFn = fetchNamedBy(w, setup.url);
  const { isRefused, resourceMetadataUrl, scope } = await probeServer(fetchFn, setup, w);
  const found = await discoverOAuthServerInfo(setup.url, { resourceMetadataUrl, fetchFn }).catch(
    (error: unknown) => {
      // A server without OAuth may answer the request for its OAuth metadata with anything. Its
      // own origin is then tried as the authorization server.
      if (resourceMetadataUrl || isNoResponse(error)) throw error;
      return { authorizationServerUrl: new URL('/', setup.url).href };
    },
  );
  const discovery: OAuthDiscoveryState = {
    ...found,
    resourceMetadataUrl: resourceMetadataUrl?.href,
  };
  const isAnnounced = Boolean(discovery.resourceMetadata ?? discovery.authorizationServerMetadata);
  const { origin } = new URL(setup.url);
  const canRegister = isRefused && !isAnnounced && !setup.oauth?.clientId;
  const client = canRegister ? await tryToRegister(origin, redirectUri, fetchFn) : undefined;
  if (client) {
    discovery.authorizationServerUrl = origin;
    discovery.authorizationServerMetadata = getDefaultEndpoints(origin);
  }
  return {
    isRefused,
    hasSignIn: isAnnounced || client !== undefined,
    resourceMetadataUrl,
    scope,
    discovery,
    client,
  };
}

/** Returns whether a server uses a sign-in instead of a key. */
export async function supportsSignIn(w: Workspace, name: string): Promise<boolean> {
  const { setup, auth } = findServer(w, name);
  if (!setup || setup.type === 'stdio') return false;
  if (setup.oauth || readSealed(w, name, 'signIn')) return true;
  try {
    return (await discoverAuth(w, setup)).hasSignIn;
  } catch {
    return auth === 'required';
  }
}
