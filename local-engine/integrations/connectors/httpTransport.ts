import type { Workspace } from '../../context';
import { retryWithBearer, withBearerToken } from './bearerRetry';
import { guardedFetch } from './guardedFetch';
import { type AddressSetup, findServer, updateServerState } from './mcpServers';
import { joinScopes } from './oauthFlow';
import { readAccessToken, refreshAccessToken } from './oauthTokens';
import { responseTooLarge, ServerFailure } from './serverFailure';
import type { ServerTransport } from './serverTransport';
import { findSecretValues, resolveValues } from './vaultValues';

export async function openHttpTransport(
  w: Workspace,
  name: string,
  setup: AddressSetup,
): Promise<ServerTransport> {
  const headers = resolveValues(w, setup.headers);
  let closeReason: ServerFailure | undefined;
  // If a response is too large, the whole transport is closed, because otherwise the pending call
  // would not end.
  const sendRequest = guardedFetch(w, () => {
    closeReason = responseTooLarge();
    void transport.close();
  });
  const sendWithKey = retryWithBearer(sendRequest, headers);
  const send: typeof fetch = async (address, init) => {
    const token = readAccessToken(w, name);
    const response = await (token
      ? sendRequest(address, withBearerToken(init, token))
      : sendWithKey(address, init));
    if (response.status === 403 && token) await saveNeededScopes(w, name, response);
    const renewed =
      response.status === 401 && token ? await refreshAccessToken(w, name, token) : null;
    if (!renewed) return response;
    await response.body?.cancel();
    return sendRequest(address, withBearerToken(init, renewed));
  };
  const transport = await createTransport(setup.type, new URL(setup.url), {
    fetch: send,
    requestInit: { headers },
  });
  return {
    transport,
    getSecrets: () =>
      [...findSecretValues(setup.headers, headers), readAccessToken(w, name) ?? []].flat(),
    hasKey: Object.keys(headers).length > 0,
    getCloseReason: () => closeReason,
  };
}

/**
 * A tool may need more scopes than the sign-in gave. They are saved, so that the next sign-in
 * asks for them.
 */
async function saveNeededScopes(w: Workspace, name: string, response: Response): Promise<void> {
  const { extractWWWAuthenticateParams } = await import('@modelcontextprotocol/sdk/client/auth.js');
  const { error, scope } = extractWWWAuthenticateParams(response);
  if (error !== 'insufficient_scope') return;
  await response.body?.cancel();
  const knownScopes = findServer(w, name).neededScopes ?? [];
  updateServerState(w, name, { neededScopes: joinScopes(knownScopes, scope) });
  throw new ServerFailure('This needs more rights. Sign in to this service again.', 'sign-in');
}

async function createTransport(
  type: AddressSetup['type'],
  url: URL,
  options: { fetch: typeof fetch; requestInit: RequestInit },
) {
  if (type === 'sse') {
    const { SSEClientTransport, SseError } = await import(
      '@modelcontextprotocol/sdk/client/sse.js'
    );
    const transport = new SSEClientTransport(url, options);
    // After the stream has broken, the transport reconnects by itself. But a server that has
    // restarted expects a new handshake before it accepts calls, so the next call has to open a
    // new connection.
    transport.onerror = (error) => {
      if (error instanceof SseError) void transport.close();
    };
    return transport;
  }
  const { StreamableHTTPClientTransport } = await import(
    '@modelcontextprotocol/sdk/client/streamableHttp.js'
  );
  return new StreamableHTTPClientTransport(url, options);
}
