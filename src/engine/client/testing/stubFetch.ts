import { vi } from 'vitest';

export interface SentRequest {
  path: string;
  init: RequestInit;
  headers: Headers;
  /** The parsed JSON body, if any. */
  body: unknown;
}

type Answer = { status?: number; body?: unknown; headers?: Record<string, string> } | Error;

/**
 * Stubs `fetch` and records its requests. The answers are used in order, and the last one
 * repeats.
 */
export function stubFetch(...answers: Answer[]): SentRequest[] {
  const sent: SentRequest[] = [];
  vi.stubGlobal('fetch', async (path: string, init: RequestInit = {}) => {
    const answer = answers[Math.min(sent.length, answers.length - 1)] ?? {};
    const body = typeof init.body === 'string' ? JSON.parse(init.body) : init.body;
    sent.push({ path, init, headers: new Headers(init.headers), body });
    if (answer instanceof Error) throw answer;
    const { status = 200, body: content = {}, headers } = answer;
    const text = typeof content === 'string' ? content : JSON.stringify(content);
    return new Response(status === 204 ? null : text, { status, headers });
  });
  return sent;
}

/** Stubs a server that never responds. Requests end only when they are aborted. */
export function stubHangingFetch(): void {
  vi.stubGlobal(
    'fetch',
    (_path: string, { signal }: RequestInit) =>
      new Promise((_resolve, reject) => {
        signal?.addEventListener('abort', () => reject(signal.reason));
      }),
  );
}
