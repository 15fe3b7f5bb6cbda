import type { NativeAnswer, NativePlatform } from '../native';

interface Options {
  /** For the line and for the answer, each. */
  seconds: number;
  credential?: string | null;
  /** With one it is a POST. */
  body?: object;
}

const JSON_TYPE = 'application/json';

/** The bridge's own questions to a server; they follow it nowhere else. */
export function askServer(
  http: NativePlatform['http'],
  url: string,
  { seconds, credential, body }: Options,
): Promise<NativeAnswer> {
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
