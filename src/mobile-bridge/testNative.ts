import type { NativeAnswer, NativePlatform, NativeRequest } from './native';

const bytesOf = (text: string) => new TextEncoder().encode(text);
export const textOf = (bytes?: Uint8Array) => new TextDecoder().decode(bytes);

export interface Told extends Partial<Omit<NativeAnswer, 'body'>> {
  body?: unknown;
}

/** The parts of a phone that a test needs, with a safe in memory. */
export function testNative(answer: (request: NativeRequest) => Told | Promise<Told>) {
  const safe = new Map<string, string>();
  const asked: NativeRequest[] = [];
  const native = {
    platform: 'ios',
    async http(request: NativeRequest): Promise<NativeAnswer> {
      asked.push(request);
      const { body, ...told } = await answer(request);
      return {
        status: 200,
        url: request.url,
        headers: { 'content-type': 'application/json' },
        ...told,
        body:
          body instanceof Uint8Array ? new Uint8Array(body) : bytesOf(JSON.stringify(body ?? {})),
      };
    },
    plugin: {
      secureGet: async ({ key }: { key: string }) => ({ value: safe.get(key) ?? null }),
      secureSet: async ({ key, value }: { key: string; value: string }) => safe.set(key, value),
      secureDelete: async ({ key }: { key: string }) => safe.delete(key),
    },
  } as unknown as NativePlatform;
  return { native, safe, asked };
}
