/*
 * Builds the MCP transport for a server that is reached by URL, over SSE or streamable HTTP. Each
 * request carries the stored sign-in token, or without one goes through the attempt with the
 * user's headers. A 401 to a token leads to one renewal and one repeat, and a 403 can record the
 * scopes that the next sign-in has to ask for.
 */
import type { Workspace } from '../../context';
import { tryBareKey, withToken } from './bareKey';
import { ServerFailure, tooMuch } from './failure';
import { joinScopes } from './flow';
import type { Link } from './link';
import { outsideFetch } from './outside';
import { type AddressSetup, changeState, findServer } from './servers';
import { readToken, renewToken } from './tokens';
import { openValues, secretsAmong } from './values';

/** Reaches a server by its address, with the user's headers or the sign-in. */
export async function reachAddress(w: Workspace, name: string, setup: AddressSetup): Promise<Link> {
  const headers = openValues(w, setup.headers);
  let ended: ServerFailure | undefined;
  // Whoever waits for the answer hears of its end only when the whole connection ends.
  const ask = outsideFetch(w, () => {
    // The reason is set before closing, so `whyEnded` can already tell it to whoever hears of the
    // close.
    ended = tooMuch();
    void transport.close();
  });
  const askWithKey = tryBareKey(ask, headers);
  const send: typeof fetch = async (address, init) => {
    // Read anew for each request, so a token that was renewed or removed meanwhile counts at once.
    const token = readToken(w, name);
    const answer = await (token ? ask(address, withToken(init, token)) : askWithKey(address, init));
    if (answer.status === 403 && token) await noteNeededScopes(w, name, answer);
    const renewed = answer.status === 401 && token ? await renewToken(w, name, token) : null;
    if (!renewed) return answer;
    // The refused answer is dropped unread to free its connection. The second answer is returned
    // whatever its status, so a repeated 401 starts no loop.
    await answer.body?.cancel();
    return ask(address, withToken(init, renewed));
  };
  const transport = await openTransport(setup.type, new URL(setup.url), {
    fetch: send,
    requestInit: { headers },
  });
  return {
    transport,
    // Asked for at the time of use, so it includes a renewed token. A missing one becomes an empty
    // list, which `flat` drops.
    secrets: () => [...secretsAmong(setup.headers, headers), readToken(w, name) ?? []].flat(),
    hasKey: Object.keys(headers).length > 0,
    whyEnded: () => ended,
  };
}

/** A tool may need more rights than the sign-in gave: the next one asks for them too. */
async function noteNeededScopes(w: Workspace, name: string, answer: Response): Promise<void> {
  const { extractWWWAuthenticateParams } = await import('@modelcontextprotocol/sdk/client/auth.js');
  const { error, scope } = extractWWWAuthenticateParams(answer);
  // Any other 403 goes back to the caller with its body still unread.
  if (error !== 'insufficient_scope') return;
  await answer.body?.cancel();
  const known = findServer(w, name).neededScopes ?? [];
  changeState(w, name, { neededScopes: joinScopes(known, scope) });
  throw new ServerFailure('This needs more rights. Sign in to this service again.', 'sign-in');
}

async function openTransport(
  type: AddressSetup['type'],
  url: URL,
  options: { fetch: typeof fetch; requestInit: RequestInit },
) {
  if (type === 'sse') {
    const { SSEClientTransport } = await import('@modelcontextprotocol/sdk/client/sse.js');
    return new SSEClientTransport(url, options);
  }
  const { StreamableHTTPClientTransport } = await import(
    '@modelcontextprotocol/sdk/client/streamableHttp.js'
  );
  return new StreamableHTTPClientTransport(url, options);
}
