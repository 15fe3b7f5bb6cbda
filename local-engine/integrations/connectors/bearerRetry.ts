import type { Values } from './vaultValues';

export const withBearerToken = (init: RequestInit | undefined, token: string): RequestInit => {
  const headers = new Headers(init?.headers);
  headers.set('authorization', `Bearer ${token}`);
  return { ...init, headers };
};

const isRefusal = ({ status }: Response): boolean => status === 401 || status === 403;

/**
 * Users paste a key as they got it. Some servers accept it unchanged, most need "Bearer" before
 * it. Both forms are tried, and the accepted one is used from then on.
 */
export function retryWithBearer(sendRequest: typeof fetch, headers: Values): typeof fetch {
  const key = new Headers(headers).get('authorization') ?? '';
  if (!/^\S+$/.test(key)) return sendRequest;
  let accepted: 'as typed' | 'as a token' | null = null;
  return async (address, init) => {
    if (accepted === 'as a token') return sendRequest(address, withBearerToken(init, key));
    const first = await sendRequest(address, init);
    if (first.ok) accepted = 'as typed';
    if (accepted || !isRefusal(first)) return first;
    const second = await sendRequest(address, withBearerToken(init, key));
    const [response, other] = isRefusal(second) ? [first, second] : [second, first];
    if (response.ok) accepted = 'as a token';
    await other.body?.cancel();
    return response;
  };
}
