import type { NativePlatform, NativeResponse } from '../nativePlatform';

interface ServerRequestOptions {
  /** The timeout for connecting and for reading. */
  seconds: number;
  credential?: string | null;
  /** The JSON body. A request with a body is sent as a POST, all others as a GET. */
  body?: object;
}

const JSON_TYPE = 'application/json';

/**
 * Sends a request to a server, for example to pair or to check whether it responds. Redirects are
 * not followed.
 */
export function sendServerRequest(
  http: NativePlatform['http'],
  url: string,
  { seconds, credential, body }: ServerRequestOptions,
): Promise<NativeResponse> {
  return http({
    method: body ? 'POST' : 'GET',
    url,
    headers: {
      accept: JSON_TYPE,
      'user-agent': navigator.userAgent,
      ...(body && { 'content-type': JSON_TYPE }),
      ...(credential && { authorization: `Bearer ${credential}` }),
    },
    ...(body && { body: new TextEncoder().encode(JSON.stringify(body)) }),
    connectTimeout: seconds * 1000,
    readTimeout: seconds * 1000,
    disableRedirects: true,
  });
}
