/*
 * Runs the storage API against a fresh engine for each test, covering the usage figures, the
 * repeated request key and how a summary job ends. Jobs run in the background, so the tests read
 * their state through the API.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../../testEngine';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

const path = '/api/tolva-storage';
type Job = { jobId: string; state: string };

async function metricsOf(id: string) {
  const { body } = await tolva.call<{ bots: { id: string }[] }>('GET', `${path}/bots`);
  return body.bots.find((bot) => bot.id === id);
}
const compact = (botIds: string[], key: string) =>
  tolva.call<Job>('POST', `${path}/compact`, { botIds }, { 'idempotency-key': key });
const stateOf = async ({ jobId }: Job) =>
  (await tolva.call<Job>('GET', `${path}/jobs/${jobId}`)).body.state;

test('a chat is summarised after its running answer, once for each request', async () => {
  const { id, threadId } = await tolva.mainBot();
  // The row gives 800 + 200 = 1000 tokens and 600 of 800 input tokens cached, so 75 percent. Its
  // time of 1 counts because a thread never compacted is read from 0.
  tolva.engine.db.run(
    `INSERT INTO usage (accountId, botId, threadId, at, instanceId, model, input, output, cachedInput)
      VALUES ('local', ?, ?, 1, 'x', 'y', 800, 200, 600)`,
    id,
    threadId,
  );
  expect(await metricsOf(id)).toMatchObject({ tokens: 1000, cacheHitPct: 75, windowPct: null });

  await tolva.send('slow');
  const { body: job } = await compact([id], 'one');
  expect((await compact([id], 'one')).body.jobId).toBe(job.jobId);
  expect(await stateOf(job)).toBe('running');
  expect((await tolva.waitUntilIdle()).at(-1)).toMatchObject({ turnTerminal: true });
  await expect.poll(() => stateOf(job)).toBe('completed');
  // The compaction time is now later than the row's time of 1, so the row no longer counts.
  expect(await metricsOf(id)).toMatchObject({ tokens: null, lastCompactAt: expect.any(String) });
});

test('a summary job cut off by a restart is marked as failed', async () => {
  await tolva.send('slow');
  const { body: job } = await compact([(await tolva.mainBot()).id], 'one');
  // Reassigned so that afterEach removes the restarted engine.
  tolva = await tolva.restart();
  expect(await stateOf(job)).toBe('failed');
});
