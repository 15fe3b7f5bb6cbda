import type { OAuthDiscoveryState } from '@modelcontextprotocol/sdk/client/auth.js';
import type {
  OAuthClientInformationMixed,
  OAuthTokens,
} from '@modelcontextprotocol/sdk/shared/auth.js';
import type { Workspace } from '../../context';
import { quickFetch } from './outside';
import { changeState, readSealed, seal } from './servers';

/** A finished sign-in. */
export interface SignIn {
  client: OAuthClientInformationMixed;
  discovery: OAuthDiscoveryState;
  tokens: OAuthTokens;
}

export const readToken = (w: Workspace, name: string): string | undefined =>
  readSealed<SignIn>(w, name, 'signIn')?.tokens.access_token;

const renewals = new Map<string, Promise<string | null>>();

/** Gives a new token for one that ran out, or null when only the user can sign in again. Providers
 * end a sign-in that is renewed twice at a time, so everybody waits for the same renewal. */
export function renewToken(w: Workspace, name: string, old: string): Promise<string | null> {
  const key = `${w.accountId}/${name}`;
  const running = renewals.get(key);
  if (running) return running;
  const renewal = renew(w, name, old).finally(() => renewals.delete(key));
  renewals.set(key, renewal);
  return renewal;
}

/** What a provider answers when a sign-in is over; anything else may pass. */
const isOver = (error: unknown): boolean =>
  ['invalid_grant', 'invalid_client', 'unauthorized_client'].includes(
    (error as { errorCode?: string }).errorCode ?? '',
  );

async function renew(w: Workspace, name: string, old: string): Promise<string | null> {
  const signIn = readSealed<SignIn>(w, name, 'signIn');
  if (!signIn) return null;
  const { client, discovery, tokens } = signIn;
  if (tokens.access_token !== old) return tokens.access_token;
  const renewed = tokens.refresh_token
    ? await askForTokens(w, client, discovery, tokens.refresh_token)
    : null;
  // The user may have signed in anew meanwhile.
  const now = readToken(w, name);
  if (now !== old) return now ?? null;
  seal(w, name, 'signIn', renewed && { ...signIn, tokens: { ...tokens, ...renewed } });
  if (!renewed) changeState(w, name, { auth: 'required' });
  return renewed?.access_token ?? null;
}

async function askForTokens(
  w: Workspace,
  clientInformation: SignIn['client'],
  discovery: SignIn['discovery'],
  refreshToken: string,
): Promise<OAuthTokens | null> {
  const { refreshAuthorization } = await import('@modelcontextprotocol/sdk/client/auth.js');
  try {
    return await refreshAuthorization(discovery.authorizationServerUrl, {
      metadata: discovery.authorizationServerMetadata,
      clientInformation,
      refreshToken,
      resource: discovery.resourceMetadata?.resource,
      fetchFn: quickFetch(w),
    });
  } catch (error) {
    if (isOver(error)) return null;
    throw error;
  }
}
