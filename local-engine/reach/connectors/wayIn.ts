import type { OAuthDiscoveryState } from '@modelcontextprotocol/sdk/client/auth.js';
import type { Workspace } from '../../context';
import { ServerFailure } from './failure';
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

/** What a server tells of the way in: whether it is locked, and where one signs in. */
export async function findWayIn(w: Workspace, setup: AddressSetup) {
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
  const hasSignIn = Boolean(discovery.resourceMetadata ?? discovery.authorizationServerMetadata);
  return { isRefused, hasSignIn, resourceMetadataUrl, scope, discovery };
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
