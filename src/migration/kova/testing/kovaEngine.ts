import { vi } from 'vitest';

export type Reply = (body: Record<string, string>) => [status: number, body: object];

/** The responses of the engine, by the last part of the path, and the requests that it got. */
export const kovaEngine = {
  replies: {} as Record<string, Reply>,
  requests: [] as [path: string, body: Record<string, unknown>][],
};

/** Answers requests with the current replies. Requests without a reply get the status 404. */
export function stubKovaEngine(): void {
  kovaEngine.requests = [];
  vi.stubGlobal('fetch', async (path: string, { body }: { body: string }) => {
    const sent = JSON.parse(body);
    kovaEngine.requests.push([path.replace('/api/tolva-migration', ''), sent]);
    const reply = Object.entries(kovaEngine.replies).find(([end]) => path.endsWith(end))?.[1];
    const [status, answer] = reply?.(sent) ?? [404, {}];
    return new Response(JSON.stringify(answer), { status });
  });
}
