/*
 * Checks how long the status of the speech service is cached, and what callers get while the
 * engine is slow. The simulated server changes its answer between calls, so an old result shows
 * that the cache replied.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { cachedSttServiceName, getSttService, resetSttService } from './sttService';
import { simulateSttServer } from './testing/simulateSttServer';

const server = simulateSttServer();

afterEach(() => vi.useRealTimers());

const json = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status });

test('caches the status of the speech service for a minute', async () => {
  // Only the clock is faked; the timer behind the two-second limit stays real.
  vi.useFakeTimers({ toFake: ['Date'] });
  // The string "true" does not count as true, and a missing service name gives undefined, unlike
  // the null further down.
  server.answer = () => json({ streamingChunks: 'true' });
  expect(await getSttService()).toEqual({ isLive: false, serviceName: undefined });
  server.answer = () => json({ streamingChunks: true, service: 'OpenAI' });
  expect(await getSttService()).toMatchObject({ isLive: false });
  // At exactly 60,000 ms the entry has expired, because it is valid only while the time is below
  // its limit.
  vi.setSystemTime(Date.now() + 60_000);
  expect(await getSttService()).toEqual({ isLive: true, serviceName: 'OpenAI' });
  server.answer = () => json({ streamingChunks: false, service: null });
  resetSttService();
  expect(await getSttService()).toEqual({ isLive: false, serviceName: null });
});

test('waits two seconds for the status of the speech service, and still uses a late reply', async () => {
  vi.useFakeTimers();
  let respond: (answer: Response) => void = () => {};
  const late = new Promise<Response>((resolve) => {
    respond = resolve;
  });
  server.answer = () => late;
  const service = getSttService();
  await vi.advanceTimersByTimeAsync(2000);
  expect(await service).toEqual({ isLive: false, serviceName: undefined });
  respond(json({ streamingChunks: true, service: 'OpenAI' }));
  await vi.waitFor(() => expect(cachedSttServiceName.get()).toBe('OpenAI'));
  expect(await getSttService()).toEqual({ isLive: true, serviceName: 'OpenAI' });
});
