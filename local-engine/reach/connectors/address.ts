import type { Workspace } from '../../context';
import type { Link } from './link';
import { outsideFetch } from './outside';
import type { AddressSetup } from './servers';
import { readToken, renewToken } from './tokens';
import { openValues, secretsAmong } from './values';

const withToken = (init: RequestInit | undefined, token: string): RequestInit => {
  const headers = new Headers(init?.headers);
  headers.set('authorization', `Bearer ${token}`);
  return { ...init, headers };
};

/** Reaches a server by its address, with the user's headers or the sign-in. */
export async function reachAddress(w: Workspace, name: string, setup: AddressSetup): Promise<Link> {
  const headers = openValues(w, setup.headers);
  const ask = outsideFetch(w);
  const send: typeof fetch = async (address, init) => {
    const token = readToken(w, name);
    const answer = await ask(address, token ? withToken(init, token) : init);
    const renewed = answer.status === 401 && token ? await renewToken(w, name, token) : null;
    if (!renewed) return answer;
    await answer.body?.cancel();
    return ask(address, withToken(init, renewed));
  };
  return {
    transport: await openTransport(setup.type, new URL(setup.url), {
      fetch: send,
      requestInit: { headers },
    }),
    secrets: () => [...secretsAmong(setup.headers, headers), readToken(w, name) ?? []].flat(),
    hasKey: Object.keys(headers).length > 0,
  };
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
