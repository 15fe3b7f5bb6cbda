/*
 * Checks the `/__control` route, with which a test replaces responses or makes the bot speak,
 * against a real engine over HTTP. Each test gets a fresh engine, and removing it also fails the
 * test if a failed response was never looked at.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from './testEngine';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

const sendControl = (body: object) => tolva.call('POST', '/__control', body);
/**
 * Reading `status` marks a failed response as checked, so the expected 503s do not count as errors
 * at removal. The query shows that a rule's path is compared without it.
 */
const status = async () => (await tolva.call('GET', '/api/inbox/count?x=1')).status;

test('a test can replace the next responses of a route', async () => {
  await sendControl({
    do: 'answer',
    path: '/api/inbox/*',
    status: 503,
    body: { error: 'no' },
    times: 2,
  });
  expect([await status(), await status(), await status()]).toEqual([503, 503, 200]);
});

test('a test can drop a response after the request was processed', async () => {
  const lost = {
    do: 'answer',
    method: 'POST',
    path: '/api/bots/*/messages',
    status: 0,
    after: true,
  };
  await sendControl(lost);
  // Both attempts carry the same `sendId`. The first is processed although its response is lost,
  // so the repeat must not add a second message.
  await expect(tolva.send('hello', { sendId: 'lost' })).rejects.toThrow();
  expect((await tolva.send('hello', { sendId: 'lost' })).status).toBe(200);
  const all = await tolva.waitUntilIdle();
  expect(all.filter(({ text }) => text === 'hello')).toHaveLength(1);
});

test('a test can make the bot send an exact message, at once or as a running turn', async () => {
  const { id: botId, threadId } = await tolva.mainBot();
  const message = { text: '<b>1 < 2</b>', html: { html: '<p>Hi</p>' }, kind: 'text' };
  await sendControl({ do: 'say', botId, threadId, message });
  expect((await tolva.messages()).at(-1)).toMatchObject({ role: 'bot', ...message });
  // Opened before the command, so that the end of the turn cannot be missed.
  const stream = await tolva.stream();
  await sendControl({ do: 'say', botId, message, stream: true });
  await stream.next(({ event }) => event?.type === 'turn.completed');
  expect((await tolva.messages()).at(-1)).toMatchObject(message);
  stream.close();
});

test('rejects test commands outside of tests', async () => {
  const open = await TestEngine.start({ isTest: false, isFast: false });
  expect((await open.call('POST', '/__control', { do: 'reset' })).status).toBe(404);
  await open.remove();
});
