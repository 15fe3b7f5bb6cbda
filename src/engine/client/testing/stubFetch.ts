import { vi } from 'vitest';

export interface SentRequest {
  path: string;
  init: RequestInit;
  headers: Headers;
  /** The parsed JSON body, if there was one. */
  body: unknown;
}

type Answer = { status?: number; body?: unknown; headers?: Record<string, string> } | Error;

/** Answers the page's requests in turn, the last answer for all that follow, and records them. */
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

/** A server that never answers; the request ends only by its cancellation. */
export function stubSilence(): void {
  vi.stubGlobal(
    'fetch',
    (_path: string, { signal }: RequestInit) =>
      new Promise((_resolve, reject) => {
        signal?.addEventListener('abort', () => reject(signal.reason));
      }),
  );
}
