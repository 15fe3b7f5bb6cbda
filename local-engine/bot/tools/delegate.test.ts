/*
 * Runs whole delegations from the main bot to a second bot, Nora, against a scripted model that
 * both share. The replies are used up in the order of the requests, whichever bot sends them, so a
 * list in `model.replies` reads as the course of the conversation. Progress is checked in two
 * places: the `handoff` of the message in the main bot's thread, and the job nodes of that thread.
 * Tests that need a moment in the middle poll for a state before they act.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { TestModel, toolCall } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';
import { deleteBot } from '../manage/deleteBot';

let tolva: TestEngine;
let model: TestModel;
let bot: { id: string; threadId: string };

beforeEach(async () => {
  // Engine and model don't depend on each other, so they start side by side. Connecting them has
  // to wait for both.
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  const instanceId = await tolva.connectModel(model, 'large');
  bot = await tolva.mainBot();
  const modelSelection = { instanceId, model: 'large' };
  const nora = (await tolva.call('POST', '/api/bots', { name: 'Nora' })).body;
  // Both bots get the same model, which is why their requests end up in one list,
  // `model.requests`.
  for (const id of [bot.id, nora.id]) {
    const change = { modelSelection, requireAvailableModel: true };
    expect((await tolva.call('PATCH', `/api/bots/${id}`, change)).status).toBe(200);
  }
});
// Reads `tolva` when it runs, so after a restart it removes the new engine.
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

const call = (name: string, input: object) => ({
  calls: [toolCall(name, input)],
});
/**
 * The default is in lower case while the bot is called "Nora", so the lookup has to ignore case.
 */
const askNora = (name = 'nora') =>
  call('coordinate_bots', { bot: name, title: 'Flats', task: 'Find me a flat.' });

const sent = async () => (await tolva.messages()).find(({ handoff }) => handoff);
/**
 * The asking bot comes first and the helper second, in the order in which `delegate` adds them.
 */
const statuses = async () => {
  const job = await tolva.call<{ nodes: { status: string }[] }>(
    'GET',
    `/api/threads/${bot.threadId}/job`,
  );
  return job.body.nodes.map(({ status }) => status);
};
const toolsOf = (request: number) =>
  model.requests[request]?.tools?.map((tool) => tool.function.name) ?? [];

test('a delegated task waits for the user’s answer to its question, then returns its result', async () => {
  // The first reply names a bot that doesn't exist, and the second corrects it after the error.
  // The third is Nora's question, the fourth her result once she has the city, and the last one
  // the main bot's closing words.
  model.replies = [
    askNora('Paul'),
    askNora(),
    call('show_widget', { question: 'Which city?', options: ['Riga', 'Turin'] }),
    { text: 'There is one by the river.' },
    { text: 'Nora found one by the river.' },
  ];
  await tolva.send('Find me a flat with the help of Nora');
  await expect.poll(async () => (await sent())?.handoff?.state).toBe('waiting');
  expect(await statuses()).toEqual(['waiting', 'needs_input']);
  // Request 1 follows the failed call for Paul, so it must contain the error with the names to
  // choose from.
  expect(JSON.stringify(model.requests[1]?.messages)).toMatch(/There are: .*Mira.*Otto.*Nora/);
  expect(toolsOf(0)).toContain('coordinate_bots');
  // Request 2 is Nora's. Without this tool she can't pass the task on to a further bot.
  expect(toolsOf(2)).not.toContain('coordinate_bots');
  expect(model.requests[2]?.messages.at(-1)).toMatchObject({
    role: 'user',
    content: expect.stringContaining('Find me a flat.'),
  });

  // The question is asked in Nora's own thread, not in the one where the user wrote. `threadRef`
  // leads there, and the answer must be sent to that thread.
  const taskThreadId = (await sent())?.threadRef?.threadId;
  const requestId = (await tolva.messages(taskThreadId)).at(-1)?.card?.requestId;
  const answer = { requestId, behavior: 'answer', message: 'Riga' };
  await tolva.call('POST', `/api/threads/${taskThreadId}/respond`, answer);
  const messages = await tolva.waitUntilIdle();
  expect(messages.at(-1)?.text).toBe('Nora found one by the river.');
  const result = messages.findIndex(({ roomRequest }) => roomRequest);
  expect(messages[result]).toMatchObject({
    from: { name: 'Nora' },
    tool: { ok: true, output: 'There is one by the river.' },
  });
  // Pictures of the other bot reach the model after the call that asked for them.
  expect(messages[result - 1]?.call?.input).toMatchObject({ bot: 'nora' });
  expect((await sent())?.handoff?.state).toBe('done');
  expect(await statuses()).toEqual(['completed', 'completed']);
});

test('with full access a delegated task makes all its changes and reports back', async () => {
  const { bots } = (await tolva.call<{ bots: { id: string }[] }>('GET', '/api/bots')).body;
  // Both bots need full access: if the asking bot had less, `delegate` would set the task's thread
  // to "ask".
  for (const { id } of bots) await tolva.call('PATCH', `/api/bots/${id}`, { approvalMode: 'full' });
  const plan = (name: string) =>
    toolCall('trigger', { name, prompt: 'Look for flats.', schedule: '0 8 * * 1' });
  // Two changes in one reply check that the second one doesn't stop for an approval either.
  model.replies = [
    askNora(),
    { calls: [plan('Mondays'), plan('Again')] },
    { text: 'I look twice each Monday.' },
    { text: 'Nora looks for one.' },
  ];
  expect((await tolva.ask('Let Nora look each Monday')).text).toBe('Nora looks for one.');
  const result = (await tolva.messages()).find(({ roomRequest }) => roomRequest);
  expect(result?.tool).toMatchObject({ ok: true, output: 'I look twice each Monday.' });
});

test('a delegated task gets no higher access level, and ends when its bot is deleted', async () => {
  const { bots } = (await tolva.call<{ bots: { id: string; name: string }[] }>('GET', '/api/bots'))
    .body;
  const nora = bots.find(({ name }) => name === 'Nora')?.id;
  // Nora alone gets full access. The main bot keeps its lower level, and the thread of the task
  // must take that one over.
  await tolva.call('PATCH', `/api/bots/${nora}`, { approvalMode: 'full' });
  model.replies = [
    askNora(),
    call('show_widget', { question: 'Which?' }),
    { text: 'Nora is gone.' },
  ];
  await tolva.send('Ask Nora');
  await expect.poll(async () => (await sent())?.handoff?.state).toBe('waiting');
  const taskPath = `/api/bots/${nora}/threads/${(await sent())?.threadRef?.threadId}`;
  expect(JSON.stringify((await tolva.call('GET', taskPath)).body)).toContain(
    '"approvalMode":"ask"',
  );
  // Nora is deleted while her question is still open. The main bot's turn must not hang on it, but
  // go on to the third reply.
  await deleteBot(workspaceOf(tolva.engine, 'local'), nora ?? '');
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('Nora is gone.');
});

// The ways to end the work are functions because `tolva` and `bot` are not set until `beforeEach`
// runs, after this table has been built.
test.each([
  [
    'is stopped',
    () => tolva.call('POST', `/api/bots/${bot.id}/interrupt`, { threadId: bot.threadId }),
  ],
  [
    'is interrupted by a restart',
    async () => {
      // The variable must be replaced, as the later calls and `afterEach` have to reach the new
      // engine.
      tolva = await tolva.restart();
    },
  ],
])('the question of a teammate is withdrawn when the work %s', async (_, end) => {
  model.replies = [
    askNora(),
    call('trigger', { name: 'Mondays', prompt: 'Look for flats.', schedule: '0 8 * * 1' }),
  ];
  await tolva.send('Let Nora look each Monday');
  await expect.poll(async () => (await sent())?.handoff?.state).toBe('waiting');
  const threadId = (await sent())?.threadRef?.threadId;
  const readCard = async () => (await tolva.messages(threadId)).at(-1)?.card;
  // Read before the work ends, so that the test can try to answer the withdrawn question
  // afterwards.
  const requestId = (await readCard())?.requestId;
  await end();
  await expect.poll(readCard).toMatchObject({ stopped: true });
  const path = `/api/threads/${threadId}/respond`;
  // A late "allow" is refused with 409. The two checks below show that it created no routine and
  // left nothing in the inbox.
  expect((await tolva.call('POST', path, { requestId, behavior: 'allow' })).status).toBe(409);
  expect((await tolva.call('GET', '/api/routines')).body.routines).toEqual([]);
  expect((await tolva.call('GET', '/api/inbox/count')).body.count).toBe(0);
});

test('a task for a name that two bots have goes to the first of them', async () => {
  // `beforeEach` has already created one Nora and given her the test model. This one is the
  // second.
  await tolva.call('POST', '/api/bots', { name: 'Nora' });
  model.replies = [askNora(), { text: 'By the river.' }, { text: 'Nora found one.' }];
  await tolva.ask('Ask Nora');
  expect((await sent())?.handoff?.state).toBe('done');
});

test('a delegated task is marked as failed after a restart of the engine', async () => {
  // The promise never resolves, so Nora is certain to be still at work when the engine restarts.
  model.replies = [askNora(), { text: 'Too late', after: new Promise(() => {}) }];
  await tolva.send('Ask Nora');
  // The second request is Nora's. Restarting earlier could hit the engine before her turn has
  // begun.
  await expect.poll(() => model.requests.length).toBe(2);
  tolva = await tolva.restart();
  expect((await sent())?.handoff?.state).toBe('failed');
  expect(await statuses()).toEqual(['cancelled', 'cancelled']);
});
