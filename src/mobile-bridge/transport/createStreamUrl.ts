import type { NativePlatform } from '../nativePlatform';
import type { SecureStorage } from '../server/secureStorage';
import { sendServerRequest } from '../server/sendServerRequest';
import { parseJsonBody } from './nativeResponse';

/**
 * Returns a URL with a single-use ticket, with which the browser itself can open a stream of the
 * server. Returns null if the phone is not signed in.
 */
export type GetStreamUrl = (path: string) => Promise<string | null>;

export const createStreamUrlGetter =
  (
    http: NativePlatform['http'],
    storage: SecureStorage,
    getPageServer: () => Promise<string | null>,
  ): GetStreamUrl =>
  async (path) => {
    const origin = await getPageServer();
    const credential = origin && (await storage.getDeviceCredential(origin));
    if (!credential) return null;
    const requestOptions = { seconds: 8, credential, body: {} };
    const response = await sendServerRequest(
      http,
      `${origin}/api/auth/stream-ticket`,
      requestOptions,
    );
    const { ticket } = response.status === 200 ? parseJsonBody(response) : {};
    if (typeof ticket !== 'string') return null;
    const url = new URL(path, origin);
    url.searchParams.set('ticket', ticket);
    return url.href;
  };
