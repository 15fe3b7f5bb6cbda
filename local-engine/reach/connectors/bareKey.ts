import type { Values } from './values';

export const withToken = (init: RequestInit | undefined, token: string): RequestInit => {
  const headers = new Headers(init?.headers);
  headers.set('authorization', `Bearer ${token}`);
  return { ...init, headers };
};

const isRefusal = ({ status }: Response): boolean => status === 401 || status === 403;

/**
 * People paste a key as they got it. Some servers take it so, most want "Bearer" before it: whichever
 * the server accepts first is sent from then on.
 */
export function tryBareKey(send: typeof fetch, headers: Values): typeof fetch {
  const key = new Headers(headers).get('authorization') ?? '';
  if (!/^\S+$/.test(key)) return send;
  let accepted: 'as typed' | 'as a token' | null = null;
  return async (address, init) => {
    if (accepted === 'as a token') return send(address, withToken(init, key));
    const first = await send(address, init);
    if (first.ok) accepted = 'as typed';
    if (accepted || !isRefusal(first)) return first;
    const second = await send(address, withToken(init, key));
    const [answer, other] = isRefusal(second) ? [first, second] : [second, first];
    if (answer.ok) accepted = 'as a token';
    await other.body?.cancel();
    return answer;
  };
}
