/*
 * Tests the helper model through the HTTP interface of a running engine. Each test starts with a
 * new engine and two model servers: `model` answers the turns of the bot, and `helper` plays the
 * small model. `set` changes the decider settings and `suggest` requests a reply. The tests queue
 * replies on the servers and then inspect the requests and keys that arrived there.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../../testEngine';
import { TestModel } from './testModel';
import { TestServer } from './testServer';

let tolva: TestEngine;
let model: TestModel;
let helper: TestModel;
let bot: { id: string; threadId: string };

beforeEach(async () => {
  [tolva, model, helper] = await Promise.all([
    TestEngine.start(),
    TestModel.start(),
    TestModel.start(),
  ]);
  // The first test expects reasoning_effort in a request, so the listed model declares that
  // parameter.
  model.models = [{ id: 'small', supported_parameters: ['reasoning_effort'] }];
  await tolva.connectModel(model);
  bot = await tolva.mainBot();
});
afterEach(() => Promise.all([tolva.remove(), model.stop(), helper.stop()]));

const set = (decider: object) => tolva.call('PATCH', '/api/config', { decider });
const suggest = async () =>
  (await tolva.call('POST', '/api/suggested-reply', { botId: bot.id, threadId: bot.threadId })).body
    .text;

test('the helper model chooses the effort of an answer and suggests the next message', async () => {
  const { body } = await set({
    provider: 'custom',
    enabled: true,
    customBaseUrl: helper.url,
    customModel: 'quick',
    customKey: 'helper-123456',
    jobs: { turnEffort: true },
  });
  expect(body.decider).toMatchObject({ provider: 'custom', chosen: 'custom', configured: true });
  expect(JSON.stringify(body)).not.toContain('helper-123456');
  // The order matters: the first reply sets the effort during `ask`, the second goes to `suggest`.
  // `High.` must still arrive at the model as `high`.
  helper.replies = [{ text: 'High.' }, { text: 'Show me the proof' }];
  model.replies = [{ text: 'There are infinitely many.' }];
  await tolva.ask('Are there infinitely many primes?');
  expect(model.requests.at(-1)).toMatchObject({ reasoning_effort: 'high' });
  expect(await suggest()).toBe('Show me the proof');
  expect(helper.keys.at(-1)).toBe('Bearer helper-123456');
});

test('a slow or disabled helper model does not delay an answer', async () => {
  const slow = { provider: 'custom', enabled: true, customBaseUrl: helper.url, customModel: 'x' };
  await set({ ...slow, jobs: { turnEffort: true }, timeouts: { turnEffortMs: 50 } });
  // This promise never resolves, so only the limit of 50 ms ends the request. The turn then goes
  // on without an effort.
  helper.replies = [{ after: new Promise(() => {}) }];
  model.replies = [{ text: 'Hello!' }, { text: 'Hello again!' }];
  expect((await tolva.ask('Hi')).text).toBe('Hello!');
  expect(model.requests.at(-1)).not.toHaveProperty('reasoning_effort');
  await set({ enabled: false });
  expect((await tolva.ask('Hi')).text).toBe('Hello again!');
  expect(await suggest()).toBe('');
  // The one request is the slow one. With `enabled` false, findHelperProvider returns undefined,
  // so neither the second turn nor `suggest` reaches the helper.
  expect(helper.requests).toHaveLength(1);
});

test('connects Workers AI only with a token and an account id that Cloudflare accepts', async () => {
  let isRight = false;
  // The first name matches none of the preferred patterns, so the second one becomes the model.
  const result = [{ name: '@cf/baai/bge' }, { name: '@cf/meta/llama-3.1-8b-instruct' }];
  const cloud = await TestServer.start(() => (isRight ? { success: true, result } : 403));
  await tolva.stop();
  tolva = await TestEngine.start({ dataFolder: tolva.folder, testProviderUrl: cloud.url });
  // The account id has 32 hexadecimal characters and passes the format check, so the first refusal
  // comes from the 403 of the server.
  const pair = { workersAiToken: 'token-123456', workersAiAccountId: 'A1'.repeat(16) };
  expect(await set(pair)).toMatchObject({ status: 400, body: { code: 'key_refused' } });
  // This id fails the format check before any request is sent.
  expect(await set({ ...pair, workersAiAccountId: '../x' })).toMatchObject({ status: 400 });
  isRight = true;
  const { body } = await set(pair);
  expect(body.decider).toMatchObject({ provider: 'workersai', configured: true });
  expect(body.decider).not.toHaveProperty('chosen');
  expect(JSON.stringify(body)).not.toMatch(/token-123456|A1A1/);
  await cloud.stop();
});
