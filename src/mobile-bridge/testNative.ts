/*
 * Simulates the phone's native side for tests. Each HTTP request goes to the caller's `respond`,
 * and gaps in its answer are filled with defaults. The map and the request list are returned
 * beside the native object, so a test can inspect what was stored and sent.
 */
import type { NativePlatform, NativeRequest, NativeResponse } from './nativePlatform';

const encodeText = (text: string) => new TextEncoder().encode(text);
export const decodeText = (bytes?: Uint8Array) => new TextDecoder().decode(bytes);

export interface TestResponse extends Partial<Omit<NativeResponse, 'body'>> {
  body?: unknown;
}

/** Creates a native platform for tests that keeps secrets in memory and records all requests. */
export function createTestNative(
  respond: (request: NativeRequest) => TestResponse | Promise<TestResponse>,
) {
  const secrets = new Map<string, string>();
  const requests: NativeRequest[] = [];
  const native = {
    platform: 'ios',
    async http(request: NativeRequest): Promise<NativeResponse> {
      // Recording comes before `respond`, so requests that never get an answer are listed too.
      requests.push(request);
      const { body, ...fields } = await respond(request);
      // `fields` overrides the defaults above it. Given `headers` replace the whole default
      // object, including its content type.
      return {
        status: 200,
        url: request.url,
        headers: { 'content-type': 'application/json' },
        ...fields,
        body:
          body instanceof Uint8Array
            ? new Uint8Array(body)
            : encodeText(JSON.stringify(body ?? {})),
      };
    },
    plugin: {
      // A key that was never set reads as null, not undefined.
      secureGet: async ({ key }: { key: string }) => ({ value: secrets.get(key) ?? null }),
      secureSet: async ({ key, value }: { key: string; value: string }) => secrets.set(key, value),
      secureDelete: async ({ key }: { key: string }) => secrets.delete(key),
    },
  } as unknown as NativePlatform;
  return { native, secrets, requests };
}
