import { expect, test } from 'vitest';
import { TestEngine } from './testEngine';

test('compresses long responses, but not event streams', async () => {
  const engine = await TestEngine.start();
  const { threadId } = await engine.mainBot();
  await engine.send('A long letter. '.repeat(200));
  const { headers, body } = await engine.call('GET', `/api/threads/${threadId}/messages`);
  expect(headers.get('content-encoding')).toBe('gzip');
  expect(JSON.stringify(body)).toContain('A long letter. A long letter.');

  const stopper = new AbortController();
  const stream = await engine.fetch(`/api/events`, { signal: stopper.signal });
  expect(stream.headers.get('content-encoding')).toBeNull();
  stopper.abort();
  await engine.remove();
});
