import { afterEach, beforeEach, expect, test } from 'vitest';
import {
  type ModelRequest,
  type Reply,
  TestModel,
  toolCall,
} from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';
import type { Run } from '../../workspaces/routines/routines';

let tolva: TestEngine;
let model: TestModel;
let bot: { id: string; threadId: string };

beforeEach(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  tolva.awayFromMidnight();
  await tolva.connectModel(model, 'large');
  bot = await tolva.mainBot();
  model.createReply = (request) =>
    answers.find(([words]) => lastWords(request).includes(words))?.[1] ?? {};
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

/** The replies by the words of the question, because several threads ask at the same time. */
let answers: [string, Reply][] = [];
const lastWords = ({ messages }: ModelRequest) =>
  JSON.stringify(messages.findLast(({ role }) => role === 'user')?.content);

const HOUR = 3600_000;
const runs = async () => (await tolva.call<{ runs: Run[] }>('GET', '/api/routines')).body.runs;
/** Returns the text and the thread of each unread row, in alphabetical order. */
async function readUnread(): Promise<string[][]> {
  type Row = { text: string; unread: boolean; origin: { threadId: string } };
  const { rows } = (await tolva.call<{ rows: Row[] }>('GET', '/api/inbox')).body;
  return rows
    .filter(({ unread }) => unread)
    .map(({ text, origin }) => [text, origin.threadId])
    .toSorted();
}

/** Has a reminder planned and allowed in a chat. */
async function plan(name: string, hours = 1, threadId = bot.threadId): Promise<void> {
  const schedule = new Date(tolva.engine.clock.now() + hours * HOUR).toISOString();
  model.replies = [
    { calls: [toolCall('trigger', { name, prompt: `Tell me: ${name}`, schedule })] },
    { text: 'Planned.' },
  ];
  await tolva.send('Remind me', { threadId });
  const requestId = (await tolva.waitUntilIdle(threadId)).at(-1)?.card?.requestId;
  await tolva.call('POST', `/api/threads/${threadId}/respond`, { requestId, behavior: 'allow' });
  await tolva.waitUntilIdle(threadId);
  await tolva.call('POST', '/api/inbox/read-all', {});
}
async function waitForRuns(count: number): Promise<void> {
  const done = async () => (await runs()).filter(({ status }) => status === 'completed').length;
  await expect.poll(done).toBe(count);
  // A new answer appears in the inbox after some seconds.
  tolva.engine.clock.advance(6000);
}

test('two reminders at once both stand in the chat with their card, also after a restart', async () => {
  await plan('Pills');
  await plan('Tea');
  answers = [
    ['Pills', { text: 'Take your pills.' }],
    ['Tea', { text: 'The tea is ready.' }],
  ];
  tolva = await tolva.restart();
  tolva.engine.clock.advance(HOUR);
  await waitForRuns(2);
  const reminders = ['Take your pills.', 'The tea is ready.'];
  expect(
    (await tolva.messages())
      .slice(-2)
      .map(({ text }) => text)
      .toSorted(),
  ).toEqual(reminders);
  expect(await readUnread()).toEqual(reminders.map((text) => [text, bot.threadId]));

  // The bot knows what it has said, and a later answer does not push the reminders out.
  answers = [['Thanks', { text: 'Gladly.' }]];
  await tolva.ask('Thanks');
  expect(lastWords(model.requests.at(-1) as ModelRequest)).toContain('Take your pills.');
  tolva.engine.clock.advance(6000);
  expect(await readUnread()).toEqual(['Gladly.', ...reminders].map((text) => [text, bot.threadId]));
});

test('the bot reads its own words in a reminder, not the notice before them', async () => {
  await plan('Pills');
  model.replies = [
    { status: 400, error: 'large does not support tools' },
    { text: 'Take your pills.' },
  ];
  tolva.engine.clock.advance(HOUR);
  await waitForRuns(1);
  const reminder = (await tolva.messages()).at(-1)?.text;
  expect(reminder).toMatch(/cannot use tools.*\s+Take your pills\.$/s);
  await tolva.ask('Thanks');
  const read = JSON.stringify(model.requests.at(-1)?.messages);
  expect(read).toContain('Take your pills.');
  expect(read).not.toContain('cannot use tools');
});

test('a reminder disturbs neither a running answer nor the question with which it ends', async () => {
  await plan('Pills');
  await plan('Tea', 2);
  let release = () => {};
  const after = new Promise<void>((resolve) => {
    release = resolve;
  });
  const ask = toolCall('show_widget', { question: 'Which colour?', options: ['Red', 'Blue'] });
  answers = [
    ['Pills', { text: 'Take your pills.' }],
    ['Tea', { text: 'The tea is ready.' }],
    ['Paint the boat', { calls: [ask], after }],
  ];
  await tolva.send('Paint the boat');
  tolva.engine.clock.advance(HOUR);
  await waitForRuns(1);
  release();
  const question = (await tolva.waitUntilIdle()).at(-1);
  expect(question?.card).toMatchObject({ title: 'Which colour?' });
  tolva.engine.clock.advance(HOUR);
  await waitForRuns(2);

  model.replies = [{ text: 'The boat is blue.' }];
  expect((await tolva.ask('Blue')).text).toBe('The boat is blue.');
  const messages = await tolva.messages();
  expect(messages.find(({ id }) => id === question?.id)?.card?.answered).toBe('Blue');
  expect(messages.slice(-6).map(({ text }) => text)).toEqual([
    'Paint the boat',
    'Take your pills.',
    '',
    'The tea is ready.',
    'Blue',
    'The boat is blue.',
  ]);
});

test('without its chat, and in later talk about it, a reminder stays in the thread of its run', async () => {
  const path = `/api/bots/${bot.id}/tasks`;
  const { body } = await tolva.call<{ task: { threadId: string } }>('POST', path, {});
  const { threadId } = body.task;
  await plan('Pills');
  await plan('Tea', 1, threadId);
  await tolva.call('PATCH', `${path}/${threadId}`, { archived: true });
  answers = [
    ['Pills', { text: 'Take your pills.' }],
    ['Tea', { text: 'The tea is ready.' }],
    ['Which ones?', { text: 'The red ones.' }],
  ];
  tolva.engine.clock.advance(HOUR);
  await waitForRuns(2);
  const runThread = async (name: string) =>
    (await runs()).find(({ routineName }) => routineName === name)?.threadId ?? '';
  expect(await readUnread()).toEqual([
    ['Take your pills.', bot.threadId],
    ['The tea is ready.', await runThread('Tea')],
  ]);

  await tolva.send('Which ones?', { threadId: await runThread('Pills') });
  await tolva.waitUntilIdle(await runThread('Pills'));
  expect((await tolva.messages()).at(-1)?.text).toBe('Take your pills.');
});
