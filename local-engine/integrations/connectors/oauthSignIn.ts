import type { OAuthClientInformationMixed } from '@modelcontextprotocol/sdk/shared/auth.js';
import { loopbackCallbackUrl, loopbackPortFor } from '../../../src/engine/connectors/oauthCallback';
import { jsonFieldSql } from '../../base/database/jsonFieldSql';
import { ApiError } from '../../base/http/apiError';
import { hashOf, newId, newToken } from '../../base/ids';
import { translate } from '../../base/texts/language';
import { type Engine, type Workspace, workspaceOf } from '../../context';
import { discoverAuth } from './discoverAuth';
import {
  findServer,
  type OAuthApp,
  readSealed,
  type ServerState,
  saveSealed,
  updateServerState,
} from './mcpServers';
import { checkNamedAddress, fetchNamedBy } from './namedAddresses';
import { openCallbackServer } from './oauthCallbackServer';
import { createOAuthProvider, joinScopes, type OAuthFlow } from './oauthFlow';
import type { SignIn } from './oauthTokens';
import { KEY_NEEDED, toServerFailure } from './serverFailure';
import { toStoredProblem } from './serverRequests';
import { resolveValue } from './vaultValues';

export const CALLBACK_PATH = '/api/mcp/sign-in-return';
const SIGN_IN_TIMEOUT_MS = 30 * 60_000;

/**
 * Returns the user's own OAuth app. Its issuer is only known if the app was used for a sign-in
 * before.
 */
function readOwnClient(w: Workspace, name: string, app: OAuthApp): OAuthClientInformationMixed {
  const previousClient = readSealed<SignIn>(w, name, 'signIn')?.client;
  return {
    client_id: app.clientId ?? '',
    client_secret: app.clientSecret && resolveValue(w, app.clientSecret),
    issuer: previousClient?.client_id === app.clientId ? previousClient?.issuer : undefined,
  };
}

const grantedScopes = (w: Workspace, name: string): string | undefined =>
  readSealed<SignIn>(w, name, 'signIn')?.tokens.scope;

/**
 * Starts a sign-in and returns the page where the user signs in. Returns nothing if the server
 * needs no sign-in.
 */
export async function startSignIn(w: Workspace, name: string, origin: string) {
  const { setup, neededScopes, enabled, auth: previousAuth } = findServer(w, name);
  if (!setup || setup.type === 'stdio') return {};
  // Saves why a server is not connected yet, so that the list of servers shows the reason even if
  // the user cancels the sign-in. A server that was connected before keeps its state.
  const saveProblem = (problem: string, change: Partial<ServerState> = {}) => {
    if (!enabled && previousAuth !== 'signed-in')
      updateServerState(w, name, { problem, ...change });
  };
  const { auth } = await import('@modelcontextprotocol/sdk/client/auth.js');
  const fetchFn = fetchNamedBy(w, setup.url);
  const app = setup.oauth?.clientId ? setup.oauth : undefined;
  const ownCallback = app && (app.redirectUri ?? loopbackCallbackUrl(setup.url));
  const redirectUri = ownCallback ?? origin + CALLBACK_PATH;
  try {
    const authInfo = await discoverAuth(w, setup, redirectUri);
    const { isRefused, hasSignIn, resourceMetadataUrl, scope, discovery, client } = authInfo;
    // Some servers list their tools without a sign-in and only require it for calls. Only a
    // server without any sign-in counts as connected here.
    if (!isRefused && !hasSignIn) {
      updateServerState(w, name, { auth: 'signed-in', problem: undefined });
      return {};
    }
    if (!hasSignIn && !setup.oauth) {
      updateServerState(w, name, { auth: 'key', problem: KEY_NEEDED });
      throw new ApiError(409, 'key_needed', KEY_NEEDED);
    }
    saveProblem('Sign in to this service first.', isRefused ? { auth: 'required' } : {});
    const port = loopbackPortFor(setup.url);
    if (app && !app.redirectUri) await openCallbackServer(port, origin + CALLBACK_PATH);
    const flow: OAuthFlow = {
      state: newToken(),
      startedAt: w.clock.now(),
      redirectUri,
      scope: neededScopes
        ? joinScopes(setup.oauth?.scopes ?? scope, grantedScopes(w, name), neededScopes).join(' ')
        : (setup.oauth?.scopes?.join(' ') ?? scope),
      client: app ? readOwnClient(w, name, app) : client,
      discovery,
    };
    const options = { serverUrl: setup.url, scope: flow.scope, resourceMetadataUrl, fetchFn };
    await auth(createOAuthProvider(flow, app !== undefined), options);
    if (flow.page) await checkNamedAddress(setup.url, flow.page);
    w.db.transaction(() => {
      saveSealed(w, name, 'flow', flow);
      updateServerState(w, name, { flow: hashOf(flow.state) });
    });
    return { flowId: newId(), authorizationUrl: flow.page };
  } catch (error) {
    if (error instanceof ApiError) throw error;
    const { refusal, problem } = explainStartFailure(w, error);
    saveProblem(problem);
    throw refusal;
  }
}

function explainStartFailure(w: Workspace, error: unknown): { refusal: ApiError; problem: string } {
  const { message } = error as Error;
  if (/dynamic client registration/.test(message)) {
    const text = 'This service only accepts registered apps. Enter the Client ID of your own app.';
    return { refusal: new ApiError(409, 'own_app_needed', text), problem: text };
  }
  const failure = toServerFailure(error, { hasKey: false });
  const text = `The sign-in could not begin. ${failure.message}`;
  return {
    refusal: new ApiError(502, 'sign_in_failed', text),
    problem: toStoredProblem(w, failure),
  };
}

interface CallbackParameters {
  state?: string;
  code?: string;
  iss?: string;
}

/**
 * Handles the OAuth callback and returns the page of the client to open next. The account in the
 * browser must be the one that started the sign-in, otherwise a forwarded link could connect
 * another person's account.
 */
export async function finishSignIn(
  engine: Engine,
  { state = '', code, iss }: CallbackParameters,
  browserAccountId: string | undefined,
) {
  const server = engine.db.first<{ accountId: string; name: string }>(
    `SELECT accountId, name FROM mcpServers WHERE ${jsonFieldSql('record', '$.flow')} = ?`,
    hashOf(state),
  );
  if (!server || server.accountId !== browserAccountId) return '/?oauth_done=0';
  const { accountId, name } = server;
  const w = workspaceOf(engine, accountId);
  const flow = readSealed<OAuthFlow>(w, name, 'flow');
  w.db.transaction(() => {
    saveSealed(w, name, 'flow', null);
    updateServerState(w, name, { flow: undefined });
  });
  const isInTime = flow !== null && w.clock.now() - flow.startedAt < SIGN_IN_TIMEOUT_MS;
  // Checks the issuer, so that a malicious provider cannot obtain the code of another one.
  const issuer = flow?.discovery?.authorizationServerMetadata?.issuer;
  const isExpectedIssuer = iss === undefined || iss === issuer;
  const isDone = isInTime && isExpectedIssuer && code && (await exchangeCode(w, name, flow, code));
  // A provider may refuse the whole sign-in because of a scope that it does not know. So the next
  // attempt does not ask for additional scopes.
  if (!isDone) updateServerState(w, name, { neededScopes: undefined });
  return `/?oauth_done=${isDone ? 1 : 0}&server=${encodeURIComponent(name)}`;
}

async function exchangeCode(
  w: Workspace,
  name: string,
  flow: OAuthFlow,
  code: string,
): Promise<boolean> {
  const { setup } = findServer(w, name);
  if (!setup || setup.type === 'stdio') return false;
  const { auth } = await import('@modelcontextprotocol/sdk/client/auth.js');
  try {
    await auth(createOAuthProvider(flow, setup.oauth?.clientId !== undefined), {
      serverUrl: setup.url,
      authorizationCode: code,
      scope: flow.scope,
      fetchFn: fetchNamedBy(w, setup.url),
    });
  } catch (error) {
    const { text, values } = toServerFailure(error, { hasKey: false });
    const reason = translate(w, text, values);
    updateServerState(w, name, {
      problem: translate(w, 'The sign-in did not finish. {reason}', { reason }),
    });
    return false;
  }
  const { client, discovery, tokens } = flow;
  w.db.transaction(() => {
    saveSealed(w, name, 'signIn', {
      client: { ...client, issuer: tokens?.issuer },
      discovery,
      tokens,
    });
    // The tools may depend on the account, so they are loaded again.
    updateServerState(w, name, {
      auth: 'signed-in',
      problem: undefined,
      askedAt: undefined,
      tools: undefined,
    });
  });
  w.connections.close(w.accountId, name);
  return true;
}
