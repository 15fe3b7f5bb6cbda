import type { OAuthClientInformationMixed } from '@modelcontextprotocol/sdk/shared/auth.js';
import { loopbackCallback, loopbackPortFor } from '../../../src/engine/connectors/loopback';
import { readField } from '../../base/database/readField';
import { Refusal } from '../../base/http/refusal';
import { hashOf, newId, newToken } from '../../base/ids';
import { phrase } from '../../base/words/language';
import { type Engine, type Workspace, workspaceOf } from '../../context';
import { keep } from './ask';
import { explainFailure, KEY_NEEDED } from './failure';
import { type Flow, joinScopes, providerOf } from './flow';
import { quickFetch } from './outside';
import { openDoor } from './returnDoor';
import {
  changeState,
  findServer,
  type OAuthApp,
  readSealed,
  type ServerState,
  seal,
} from './servers';
import type { SignIn } from './tokens';
import { openValue } from './values';
import { findWayIn } from './wayIn';

/** The engine's own address for the way back. */
export const RETURN_PATH = '/api/mcp/sign-in-return';
const MAY_TAKE = 30 * 60_000;

/** An app of the user's own is shown only to the provider that has accepted it before. */
function ownClient(w: Workspace, name: string, app: OAuthApp): OAuthClientInformationMixed {
  const before = readSealed<SignIn>(w, name, 'signIn')?.client;
  return {
    client_id: app.clientId ?? '',
    client_secret: app.clientSecret && openValue(w, app.clientSecret),
    issuer: before?.client_id === app.clientId ? before?.issuer : undefined,
  };
}

const grantedScopes = (w: Workspace, name: string): string | undefined =>
  readSealed<SignIn>(w, name, 'signIn')?.tokens.scope;

/** Gives the page on which the user signs in; none when the server lets everybody in. */
export async function startSignIn(w: Workspace, name: string, origin: string) {
  const { setup, neededScopes, enabled, auth: known } = findServer(w, name);
  if (!setup || setup.type === 'stdio') return {};
  // What was never connected says in the list why it is there, however the sign-in ends.
  const note = (problem: string, change: Partial<ServerState> = {}) => {
    if (!enabled && known !== 'signed-in') changeState(w, name, { problem, ...change });
  };
  const { auth } = await import('@modelcontextprotocol/sdk/client/auth.js');
  const fetchFn = quickFetch(w);
  const app = setup.oauth?.clientId ? setup.oauth : undefined;
  const ownReturn = app && (app.redirectUri ?? loopbackCallback(setup.url));
  const redirectUri = ownReturn ?? origin + RETURN_PATH;
  try {
    const way = await findWayIn(w, setup, redirectUri);
    const { isRefused, hasSignIn, resourceMetadataUrl, scope, discovery, client } = way;
    // Some let anybody look at their tools, and ask for the sign-in when one is called.
    if (!isRefused && !hasSignIn) {
      changeState(w, name, { auth: 'signed-in', problem: undefined });
      return {};
    }
    if (!hasSignIn && !setup.oauth) {
      changeState(w, name, { auth: 'key', problem: KEY_NEEDED });
      throw new Refusal(409, 'key_needed', KEY_NEEDED);
    }
    note('Sign in to this service first.', isRefused ? { auth: 'required' } : {});
    const port = loopbackPortFor(setup.url);
    if (app && !app.redirectUri) await openDoor(port, origin + RETURN_PATH);
    const flow: Flow = {
      state: newToken(),
      startedAt: w.clock.now(),
      redirectUri,
      scope: neededScopes
        ? joinScopes(setup.oauth?.scopes ?? scope, grantedScopes(w, name), neededScopes).join(' ')
        : (setup.oauth?.scopes?.join(' ') ?? scope),
      client: app ? ownClient(w, name, app) : client,
      discovery,
    };
    const options = { serverUrl: setup.url, scope: flow.scope, resourceMetadataUrl, fetchFn };
    await auth(providerOf(flow, app !== undefined), options);
    w.db.transaction(() => {
      seal(w, name, 'flow', flow);
      changeState(w, name, { flow: hashOf(flow.state) });
    });
    return { flowId: newId(), authorizationUrl: flow.page };
  } catch (error) {
    if (error instanceof Refusal) throw error;
    const { refusal, problem } = explainStart(w, error);
    note(problem);
    throw refusal;
  }
}

function explainStart(w: Workspace, error: unknown): { refusal: Refusal; problem: string } {
  const { message } = error as Error;
  if (/dynamic client registration/.test(message)) {
    const text = 'This service lets in only registered apps. Enter the Client ID of your own one.';
    return { refusal: new Refusal(409, 'own_app_needed', text), problem: text };
  }
  const failure = explainFailure(error, { hasKey: false });
  const text = `The sign-in could not begin. ${failure.message}`;
  return { refusal: new Refusal(502, 'sign_in_failed', text), problem: keep(w, failure) };
}

interface Return {
  state?: string;
  code?: string;
  /** The provider that sends the browser back, if it says so. */
  iss?: string;
}

/** Takes the browser back from the service. Gives the page of the app that it goes on to. Only who
 * began the sign-in can end it: a link sent to somebody else would bring in that person's account. */
export async function finishSignIn(
  engine: Engine,
  { state = '', code, iss }: Return,
  returning: string | undefined,
) {
  const place = engine.db.first<{ accountId: string; name: string }>(
    `SELECT accountId, name FROM mcpServers WHERE ${readField('record', '$.flow')} = ?`,
    hashOf(state),
  );
  if (!place || place.accountId !== returning) return '/?oauth_done=0';
  const { accountId, name } = place;
  const w = workspaceOf(engine, accountId);
  const flow = readSealed<Flow>(w, name, 'flow');
  w.db.transaction(() => {
    seal(w, name, 'flow', null);
    changeState(w, name, { flow: undefined });
  });
  const isInTime = flow !== null && w.clock.now() - flow.startedAt < MAY_TAKE;
  // Another provider than the one that was asked could otherwise get hold of the code.
  const issuer = flow?.discovery?.authorizationServerMetadata?.issuer;
  const isMeant = iss === undefined || iss === issuer;
  const isDone = isInTime && isMeant && code && (await exchange(w, name, flow, code));
  // A provider that does not know a right may refuse the whole sign-in because of it.
  if (!isDone) changeState(w, name, { neededScopes: undefined });
  return `/?oauth_done=${isDone ? 1 : 0}&server=${encodeURIComponent(name)}`;
}

async function exchange(w: Workspace, name: string, flow: Flow, code: string): Promise<boolean> {
  const { setup } = findServer(w, name);
  if (!setup || setup.type === 'stdio') return false;
  const { auth } = await import('@modelcontextprotocol/sdk/client/auth.js');
  try {
    await auth(providerOf(flow, setup.oauth?.clientId !== undefined), {
      serverUrl: setup.url,
      authorizationCode: code,
      scope: flow.scope,
      fetchFn: quickFetch(w),
    });
  } catch (error) {
    const { text, values } = explainFailure(error, { hasKey: false });
    const reason = phrase(w, text, values);
    changeState(w, name, {
      problem: phrase(w, 'The sign-in did not finish. {reason}', { reason }),
    });
    return false;
  }
  const { client, discovery, tokens } = flow;
  w.db.transaction(() => {
    seal(w, name, 'signIn', { client: { ...client, issuer: tokens?.issuer }, discovery, tokens });
    // What a server offers may depend on who asks.
    changeState(w, name, {
      auth: 'signed-in',
      problem: undefined,
      askedAt: undefined,
      tools: undefined,
    });
  });
  w.connections.close(w.accountId, name);
  return true;
}
