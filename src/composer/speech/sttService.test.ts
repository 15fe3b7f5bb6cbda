import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cachedSttServiceName, getSttService, resetSttService } from './sttService';

type Answer = (path: string, init: RequestInit) => Response | Promise<Response>;
let answer: Answer;
let requests: { path: string; body: Record<string, unknown> }[];

beforeEach(() => {
  requests = [];
  const fetch = async (path: string, init: RequestInit) => {
    const { body } = init;
    requests.push({ path, body: typeof body === 'string' ? JSON.parse(body) : {} });
    return answer(path, init);
  };
  vi.stubGlobal('fetch', fetch);
  vi.stubGlobal('window', {});
  resetSttService();
});

afterEach(() => vi.useRealTimers());

const json = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status });

test('caches the status of the speech service for a minute', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  answer = () => json({ streamingChunks: 'true' });
  expect(await getSttService()).toEqual({ isLive: false, serviceName: undefined });
  answer = () => json({ streamingChunks: true, service: 'OpenAI' });
  expect(await getSttService()).toMatchObject({ isLive: false });
  vi.setSystemTime(Date.now() + 60_000);
  expect(await getSttService()).toEqual({ isLive: true, serviceName: 'OpenAI' });
  answer = () => json({ streamingChunks: false, service: null });
  resetSttService();
  expect(await getSttService()).toEqual({ isLive: false, serviceName: null });
});

test('waits two seconds for the status of the speech service, and still uses a late reply', async () => {
  vi.useFakeTimers();
  let respond: (answer: Response) => void = () => {};
  const late = new Promise<Response>((resolve) => {
    respond = resolve;
  });
  answer = () => late;
  const service = getSttService();
  await vi.advanceTimersByTimeAsync(2000);
  expect(await service).toEqual({ isLive: false, serviceName: undefined });
  respond(json({ streamingChunks: true, service: 'OpenAI' }));
  await vi.waitFor(() => expect(cachedSttServiceName.get()).toBe('OpenAI'));
  expect(await getSttService()).toEqual({ isLive: true, serviceName: 'OpenAI' });
});
