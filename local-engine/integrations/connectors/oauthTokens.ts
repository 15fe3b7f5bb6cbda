/*
 * Supplies the access token of a saved sign-in and renews it when it has expired. A renewal reads
 * the sealed sign-in, asks the token endpoint and saves the merged tokens. If the service refuses,
 * the sign-in is erased and the server needs a new one. Other failures are thrown and leave the
 * saved sign-in as it was.
 */
import type { OAuthDiscoveryState } from '@modelcontextprotocol/sdk/client/auth.js';
import type {
  OAuthClientInformationMixed,
  OAuthTokens,
} from '@modelcontextprotocol/sdk/shared/auth.js';
import type { Workspace } from '../../context';
import { findServer, readSealed, saveSealed, updateServerState } from './mcpServers';
import { fetchNamedBy } from './namedAddresses';
import { isTemporaryError } from './serverFailure';

export interface SignIn {
  client: OAuthClientInformationMixed;
  discovery: OAuthDiscoveryState;
  tokens: OAuthTokens;
}

export const readAccessToken = (w: Workspace, name: string): string | undefined =>
  readSealed<SignIn>(w, name, 'signIn')?.tokens.access_token;

const runningRefreshes = new Map<string, Promise<string | null>>();

/**
 * Replaces an expired access token. Returns null if the user has to sign in again. Parallel
 * callers share one refresh, because providers revoke a sign-in that is refreshed twice at the
 * same time.
 */
export function refreshAccessToken(
  w: Workspace,
  name: string,
  expiredToken: string,
): Promise<string | null> {
  const key = `${w.accountId}/${name}`;
  const running = runningRefreshes.get(key);
  if (running) return running;
  // The entry also goes when a refresh fails, so the next caller can try again.
  const refresh = refreshSignIn(w, name, expiredToken).finally(() => runningRefreshes.delete(key));
  runningRefreshes.set(key, refresh);
  return refresh;
}

/**
 * Returns whether a service has refused to renew a sign-in. Services use many error codes for that,
 * and some send them with the status 200.
 */
async function isRefusal(response: Response): Promise<boolean> {
  const { ok, status } = response;
  // Server errors, timeouts (408) and rate limits (429) say nothing about the sign-in itself.
  if (!ok && (status < 400 || status >= 500 || status === 408 || status === 429)) return false;
  const body: { error?: unknown } | null = await response.json().catch(() => null);
  const code = body?.error;
  // An error code outweighs the status. Without one, a 400 is a refusal and a 200 is not.
  return code ? !isTemporaryError(code) : !ok;
}

async function refreshSignIn(
  w: Workspace,
  name: string,
  expiredToken: string,
): Promise<string | null> {
  const signIn = readSealed<SignIn>(w, name, 'signIn');
  const { setup } = findServer(w, name);
  if (!signIn || !setup || setup.type === 'stdio') return null;
  const { client, discovery, tokens } = signIn;
  // The caller's token is outdated: an earlier refresh or a new sign-in has already replaced it,
  // so no request is needed.
  if (tokens.access_token !== expiredToken) return tokens.access_token;
  const renewed = tokens.refresh_token
    ? await requestTokens(fetchNamedBy(w, setup.url), client, discovery, tokens.refresh_token)
    : null;
  // The user may have signed in again meanwhile.
  const currentToken = readAccessToken(w, name);
  // Saving now would overwrite the newer sign-in, or bring back one that was removed.
  if (currentToken !== expiredToken) return currentToken ?? null;
  // Fields that the answer leaves out keep their old values. A null result erases the sign-in.
  saveSealed(w, name, 'signIn', renewed && { ...signIn, tokens: { ...tokens, ...renewed } });
  if (!renewed) updateServerState(w, name, { auth: 'required' });
  return renewed?.access_token ?? null;
}

async function requestTokens(
  send: typeof fetch,
  clientInformation: SignIn['client'],
  discovery: SignIn['discovery'],
  refreshToken: string,
): Promise<OAuthTokens | null> {
  const { refreshAuthorization } = await import('@modelcontextprotocol/sdk/client/auth.js');
  let response: Response | undefined;
  try {
    return await refreshAuthorization(discovery.authorizationServerUrl, {
      metadata: discovery.authorizationServerMetadata,
      clientInformation,
      refreshToken,
      resource: discovery.resourceMetadata?.resource,
      fetchFn: async (address, init) => {
        const received = await send(address, init);
        // The SDK consumes the body, so a copy is kept for `isRefusal`.
        response = received.clone();
        return received;
      },
    });
  } catch (error) {
    // Without a response, for example after a network failure, the error is passed on.
    if (response && (await isRefusal(response))) return null;
    throw error;
  }
}
