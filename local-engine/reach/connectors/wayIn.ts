import type { OAuthDiscoveryState } from '@modelcontextprotocol/sdk/client/auth.js';
import type { OAuthClientInformationMixed } from '@modelcontextprotocol/sdk/shared/auth.js';
import { loopbackCallback } from '../../../src/engine/connectors/loopback';
import type { Workspace } from '../../context';
import { ServerFailure } from './failure';
import { clientMetadata } from './flow';
import { quickFetch } from './outside';
import { type AddressSetup, findServer, readSealed } from './servers';
import { openValues } from './values';

/** Asks a server without any sign-in, to hear how it wants one. */
async function knock(send: typeof fetch, { type, url, headers }: AddressSetup, w: Workspace) {
  const { extractWWWAuthenticateParams } = await import('@modelcontextprotocol/sdk/client/auth.js');
  const accept = type === 'sse' ? 'text/event-stream' : 'application/json, text/event-stream';
  const { LATEST_PROTOCOL_VERSION } = await import('@modelcontextprotocol/sdk/types.js');
  const params = {
    protocolVersion: LATEST_PROTOCOL_VERSION,
    capabilities: {},
    clientInfo: { name: 'tolva', version: '1' },
  };
  const hello = { jsonrpc: '2.0', id: 0, method: 'initialize', params };
  const answer = await send(url, {
    method: type === 'sse' ? 'GET' : 'POST',
    headers: { 'content-type': 'application/json', accept, ...openValues(w, headers) },
    body: type === 'sse' ? undefined : JSON.stringify(hello),
  });
  await answer.body?.cancel();
  return { isRefused: answer.status === 401, ...extractWWWAuthenticateParams(answer) };
}

/** No answer at all, where another time there may be one. */
const isSilence = (error: unknown): boolean =>
  error instanceof TypeError ||
  error instanceof ServerFailure ||
  (error as Error).name === 'TimeoutError';

/** Where servers of the protocol revision 2025-03-26 have their sign-in that do not tell of it. */
const usualPlaces = (origin: string): OAuthDiscoveryState['authorizationServerMetadata'] => ({
  issuer: origin,
  authorization_endpoint: `${origin}/authorize`,
  token_endpoint: `${origin}/token`,
  registration_endpoint: `${origin}/register`,
  response_types_supported: ['code'],
});

/** Registers at the usual address. A server that has nothing there wants a key. */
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
    if (isSilence(error)) throw error;
    return undefined;
  }
}

/** What a server tells of the way in: whether it is locked, and where one signs in. `client` is who
 * Tolva has become there where only a registration could show that there is a sign-in. */
export async function findWayIn(
  w: Workspace,
  setup: AddressSetup,
  redirectUri = loopbackCallback(setup.url),
) {
  const { discoverOAuthServerInfo } = await import('@modelcontextprotocol/sdk/client/auth.js');
  const fetchFn = quickFetch(w);
  const { isRefused, resourceMetadataUrl, scope } = await knock(fetchFn, setup, w);
  const found = await discoverOAuthServerInfo(setup.url, { resourceMetadataUrl, fetchFn }).catch(
    (error: unknown) => {
      // A plain server answers anything to questions that it does not know.
      if (resourceMetadataUrl || isSilence(error)) throw error;
      return { authorizationServerUrl: new URL('/', setup.url).href };
    },
  );
  const discovery: OAuthDiscoveryState = {
    ...found,
    resourceMetadataUrl: resourceMetadataUrl?.href,
  };
  const isTold = Boolean(discovery.resourceMetadata ?? discovery.authorizationServerMetadata);
  const { origin } = new URL(setup.url);
  const mayRegister = isRefused && !isTold && !setup.oauth?.clientId;
  const client = mayRegister ? await tryToRegister(origin, redirectUri, fetchFn) : undefined;
  if (client) {
    discovery.authorizationServerUrl = origin;
    discovery.authorizationServerMetadata = usualPlaces(origin);
  }
  return {
    isRefused,
    hasSignIn: isTold || client !== undefined,
    resourceMetadataUrl,
    scope,
    discovery,
    client,
  };
}

/** Whether people get in by signing in, and not with a key. */
export async function wantsSignIn(w: Workspace, name: string): Promise<boolean> {
  const { setup, auth } = findServer(w, name);
  if (!setup || setup.type === 'stdio') return false;
  if (setup.oauth || readSealed(w, name, 'signIn')) return true;
  try {
    return (await findWayIn(w, setup)).hasSignIn;
  } catch {
    return auth === 'required';
  }
}
