import { beforeEach, vi } from 'vitest';
import { resetSttService } from '../sttService';

interface SttServer {
  /** Set it before the request that it answers. */
  answer: (path: string, init: RequestInit) => Response | Promise<Response>;
  /** The requests of the current test. */
  requests: { path: string; body: Record<string, unknown> }[];
}

/** Answers the requests to the speech service in each test of a file. */
export function simulateSttServer(): SttServer {
  const server: SttServer = { answer: () => new Response(null, { status: 404 }), requests: [] };
  beforeEach(() => {
    server.requests = [];
    vi.stubGlobal('fetch', async (path: string, init: RequestInit) => {
      const { body } = init;
      server.requests.push({ path, body: typeof body === 'string' ? JSON.parse(body) : {} });
      return server.answer(path, init);
    });
    vi.stubGlobal('window', {});
    resetSttService();
  });
  return server;
}
