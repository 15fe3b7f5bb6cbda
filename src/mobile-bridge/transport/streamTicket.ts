import type { NativePlatform } from '../native';
import { askServer } from '../server/askServer';
import type { SecureStorage } from '../server/secureStorage';
import { jsonOf } from './answers';

/** Where the browser itself can open a stream of the server: with a ticket for this one time.
 * Null when the server does not let this phone in. */
export type StreamAddress = (path: string) => Promise<string | null>;

export const createStreamAddress =
  (
    http: NativePlatform['http'],
    storage: SecureStorage,
    serverOfPage: () => Promise<string | null>,
  ): StreamAddress =>
  async (path) => {
    const origin = await serverOfPage();
    const credential = origin && (await storage.getDeviceCredential(origin));
    if (!credential) return null;
    const asked = { seconds: 8, credential, body: {} };
    const answer = await askServer(http, `${origin}/api/auth/stream-ticket`, asked);
    const { ticket } = answer.status === 200 ? jsonOf(answer) : {};
    if (typeof ticket !== 'string') return null;
    const url = new URL(path, origin);
    url.searchParams.set('ticket', ticket);
    return url.href;
  };
