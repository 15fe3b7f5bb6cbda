/*
 * Tests reminders, which are routines that a bot plans by a tool call in a chat and whose answer
 * later appears in that chat, although the run has a thread of its own. The helper plan scripts
 * the tool call and allows it, then a test advances the engine's clock until the reminder is due
 * and waits for its run. The outcome is compared with the messages of the chat and the unread rows
 * of the inbox. Replies come from model.replies in a fixed order, or from answers where several
 * threads ask at once. After a restart the shared engine variable must be assigned again, since
 * the helpers read it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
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
  // The function reads answers at the time of the request, so a test can assign a new list after
  // this setup. The first entry whose words occur in the question wins, and a question without an
  // entry gets an empty reply.
  model.createReply = (request) =>
    answers.find(([words]) => lastWords(request).includes(words))?.[1] ?? {};
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

/** The replies by the words of the question, because several threads ask at the same time. */
let answers: [string, Reply][] = [];
/**
 * Turning the content into JSON allows a plain search for words, whether it is a string or a list
 * of parts.
 */
const lastWords = ({ messages }: ModelRequest) =>
  JSON.stringify(messages.findLast(({ role }) => role === 'user')?.content);

const HOUR = 3600_000;
const runs = async () => (await tolva.call<{ runs: Run[] }>('GET', '/api/routines')).body.runs;
/** Returns the text and the thread of each unread row, in alphabetical order. */
async function readUnread(): Promise<string[][]> {
  type Row = { text: string; unread: boolean; origin: { threadId: string } };
  const { rows } = (await tolva.call<{ rows: Row[] }>('GET', '/api/inbox')).body;
  // Sorting without a comparator compares each pair as a joined string, so the text decides first.
  // Expected lists must therefore be written in alphabetical order.
  return rows
    .filter(({ unread }) => unread)
    .map(({ text, origin }) => [text, origin.threadId])
    .toSorted();
}

/** Has a reminder planned and allowed in a chat. */
async function plan(name: string, hours = 1, threadId = bot.threadId): Promise<void> {
  // The time is taken from the engine's clock and not from the real one, so advancing that clock
  // by the same number of hours makes the reminder due.
  const schedule = new Date(tolva.engine.clock.now() + hours * HOUR).toISOString();
  // The first reply asks for the tool, which stops at a card for approval. The second ends the
  // turn after the tool was allowed.
  model.replies = [
    { calls: [toolCall('trigger', { name, prompt: `Tell me: ${name}`, schedule })] },
    { text: 'Planned.' },
  ];
  await tolva.send('Remind me', { threadId });
  // The thread is idle while it waits for approval, and its last message then holds the card whose
  // id the response must name.
  const requestId = (await tolva.waitUntilIdle(threadId)).at(-1)?.card?.requestId;
  await tolva.call('POST', `/api/threads/${threadId}/respond`, { requestId, behavior: 'allow' });
  await tolva.waitUntilIdle(threadId);
  // Planning may leave rows in the inbox. Marking them as read here means that readUnread later
  // shows what the reminder itself has caused.
  await tolva.call('POST', '/api/inbox/read-all', {});
}
/**
 * Waits until exactly this many runs are completed since the start of the test. The number is a
 * total, so a test that waits twice passes 1 and then 2.
 */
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
  // Both runs become due together and may finish in either order, so the last two texts are sorted
  // before the comparison.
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
  // The reminder has to be part of the last user message that the model receives, together with
  // the new question.
  expect(lastWords(model.requests.at(-1) as ModelRequest)).toContain('Take your pills.');
  tolva.engine.clock.advance(6000);
  // “Gladly.” sorts before both reminders, so putting it first matches the order of readUnread.
  expect(await readUnread()).toEqual(['Gladly.', ...reminders].map((text) => [text, bot.threadId]));
});

test('the bot reads its own words in a reminder, not the notice before them', async () => {
  await plan('Pills');
  // The first request is refused because of its tools, and the second reply answers the next
  // attempt. The message in the chat then starts with a notice about the tools, followed by the
  // bot's words.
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
  // The user sees both the notice and the words, but the model must get back just the words.
  expect(read).toContain('Take your pills.');
  expect(read).not.toContain('cannot use tools');
});

test('a reminder disturbs neither a running answer nor the question with which it ends', async () => {
  await plan('Pills');
  await plan('Tea', 2);
  // The executor of a promise runs at once, so the real function replaces this placeholder before
  // the test calls it. Until then the reply to “Paint the boat” is held back, which keeps that
  // answer running while the first reminder arrives.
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
  // “Tea” was planned for two hours, so this second hour makes it due while the question is still
  // open.
  tolva.engine.clock.advance(HOUR);
  await waitForRuns(2);

  model.replies = [{ text: 'The boat is blue.' }];
  expect((await tolva.ask('Blue')).text).toBe('The boat is blue.');
  const messages = await tolva.messages();
  // The answer must reach the question by its id, although another reminder now stands between the
  // two.
  expect(messages.find(({ id }) => id === question?.id)?.card?.answered).toBe('Blue');
  // The empty text is the message of the question, which consists of a card without words. It
  // follows the pills because the answer was released after that reminder had arrived.
  expect(messages.slice(-6).map(({ text }) => text)).toEqual([
    'Paint the boat',
    'Take your pills.',
    '',
    'The tea is ready.',
    'Blue',
    'The boat is blue.',
  ]);
});

/** Waits until the run of a reminder has the status, and returns its thread. */
async function waitForRun(name: string, status: Run['status']): Promise<string> {
  // Runs are found by the name of their routine, so this helper suits tests in which a name has
  // one run.
  const find = async () => (await runs()).find(({ routineName }) => routineName === name);
  await expect.poll(async () => (await find())?.status).toBe(status);
  tolva.engine.clock.advance(6000);
  return (await find())?.threadId ?? '';
}

const work = toolCall('write_file', { name: 'pills.txt', content: '2 red, 1 blue' });
/**
 * The first step both says something and writes a file. The reminder must join this text with that
 * of the following step and carry the file as an attachment.
 */
const said = { text: 'Take your pills: 2 red, 1 blue.', calls: [work] };
/**
 * The asterisks are there to show that a question is escaped when it becomes part of a Markdown
 * text: “*more*” must arrive as “\*more\*”.
 */
const question = { question: 'Shall I order *more*?', options: ['Yes', 'No'] };
const link = (runId: string) => `[See the run](tolva://chat/${bot.id}/${runId})`;

// Each case gives the title, the status in which the run ends up, the replies after the first
// step, the text that must follow the first step, and whether a link to the run closes the
// message.
test.each<[string, Run['status'], Reply[], string, boolean]>([
  ['answers', 'completed', [{ text: 'That is all.' }], 'That is all.', false],
  [
    'asks',
    'waiting',
    [{ text: 'One question.', calls: [toolCall('show_widget', question)] }],
    'One question.\n\nShall I order \\*more\\*?',
    true,
  ],
  ['fails', 'failed', [{ status: 400, error: 'refused' }], 'This answer was cut off.', true],
  ['is restarted', 'failed', [{ isSilent: true }], 'This answer was cut off.', true],
])(
  'a reminder that %s says everything in one message and one row',
  async (how, status, replies, end, hasLink) => {
    await plan('Pills');
    const before = await tolva.messages();
    model.replies = [said, ...replies];
    tolva.engine.clock.advance(HOUR);
    // The second request contains the name of the file, so once it has reached the model the first
    // step is finished. Restarting at this moment interrupts the run between two steps.
    if (how === 'is restarted') {
      await expect.poll(() => JSON.stringify(model.requests.at(-1))).toContain('pills.txt');
      tolva = await tolva.restart();
    }
    const runId = await waitForRun('Pills', status);
    // Cutting off the earlier messages leaves what the reminder has added, which must be a single
    // message.
    const [reminder, ...more] = (await tolva.messages()).slice(before.length);
    expect(more).toEqual([]);
    const text = reminder?.text ?? '';
    // A failed run may have said too little, so its message starts with the name and the prompt
    // that the user agreed to. In the other cases the bot's own words come first.
    const agreed = status === 'failed' ? 'Your reminder: **Pills**\n\nTell me: Pills\n\n' : '';
    expect(text.startsWith(`${agreed}${said.text}\n\n${end}`)).toBe(true);
    expect(text.endsWith(`\n\n${link(runId)}`)).toBe(hasLink);
    expect(reminder?.attachments).toMatchObject([{ name: 'pills.txt' }]);
    const rows = await readUnread();
    // While the run waits for an answer, its unread row leads to the thread of the run, where the
    // question can be answered, and has no text. In the other cases it leads to the chat.
    expect(rows).toEqual([status === 'waiting' ? ['', runId] : [text, bot.threadId]]);
    const { body } = await tolva.call<{ rows: object[] }>('GET', '/api/inbox');
    // Wherever the row leads, it names the chat and the full text of the reminder.
    expect(body.rows[0]).toMatchObject({ reminder: { threadId: bot.threadId, text } });
  },
);

test('all windows learn at once that a reminder waits, and that one of them shows it', async () => {
  await plan('Pills');
  answers = [['Pills', { text: 'Take your pills.' }]];
  tolva.engine.clock.advance(HOUR);
  // The clock is not moved on by six seconds as in waitForRuns, so the row has to appear without
  // that delay.
  await expect.poll(readUnread).toEqual([['Take your pills.', bot.threadId]]);
  // The spy starts after the row has appeared, so the event it records comes from marking the chat
  // as seen and not from the reminder's arrival.
  const publish = vi.spyOn(tolva.engine.events, 'publish');
  await tolva.call('POST', `/api/threads/${bot.threadId}/seen`, {});
  expect(publish).toHaveBeenCalledWith('local', { kind: 'inbox' });
  expect(await readUnread()).toEqual([]);
});

test('a reminder needs no model to say what the user has agreed to', async () => {
  await plan('Take the blue pills');
  // With the model stopped before the reminder is due, the run cannot get a single word from it.
  // The text must be built from the plan, with the reason added.
  await model.stop();
  tolva.engine.clock.advance(HOUR);
  await waitForRun('Take the blue pills', 'failed');
  const { text = '' } = (await tolva.messages()).at(-1) ?? {};
  expect(text).toMatch(/^Your reminder: \*\*Take the blue pills\*\*\n.*cannot be reached/s);
  expect(await readUnread()).toEqual([[text, bot.threadId]]);
});

test('a reminder does not wait for a busy model, and its answer does not remind again', async () => {
  await plan('Take the blue pills');
  model.replies = [{ status: 529, headers: { 'retry-after': '3000' } }];
  tolva.engine.clock.advance(HOUR);
  const runId = await waitForRun('Take the blue pills', 'queued');
  // The run stays queued for its model, yet the chat already holds the agreed words and the reason
  // for the delay.
  await expect
    .poll(async () => (await tolva.messages()).at(-1)?.text)
    .toMatch(/^Your reminder: \*\*Take the blue pills\*\*.*The model is busy\./s);
  const before = await tolva.messages();
  model.replies = [{ text: 'Take them with water.' }];
  tolva = await tolva.restart();
  await waitForRun('Take the blue pills', 'completed');
  // The chat gets no second message when the answer comes at last.
  expect(await tolva.messages()).toHaveLength(before.length);
  // The late answer is unread in the thread of the run, and the earlier reminder remains unread in
  // the chat.
  expect(await readUnread()).toEqual([
    ['Take them with water.', runId],
    [before.at(-1)?.text, bot.threadId],
  ]);
});

test('the answer after a question of a reminder follows without what was said before', async () => {
  await plan('Pills');
  model.replies = [{ text: 'Pills.', calls: [toolCall('show_widget', question)] }];
  tolva.engine.clock.advance(HOUR);
  const runId = await waitForRun('Pills', 'waiting');
  model.replies = [{ text: 'I order them.' }];
  await tolva.send('Yes', { threadId: runId });
  await waitForRun('Pills', 'completed');
  // “Pills.” already stands in the chat from the time of the question. The exact comparison shows
  // that it is not repeated before the new words.
  expect((await tolva.messages()).at(-1)?.text).toBe('I order them.');
});

test('a reminder stands in its own chat, not in a fork, and brings it back from the archive', async () => {
  const path = `/api/bots/${bot.id}/tasks`;
  const { body } = await tolva.call<{ task: { threadId: string } }>('POST', path, {});
  const { threadId } = body.task;
  await plan('Tea', 1, threadId);
  const last = (await tolva.messages(threadId)).at(-1);
  type Fork = { task: { threadId: string } };
  // The fork is made after the reminder was planned, so its history includes the planning too.
  // Even so, its last message must stay the same when the reminder fires.
  const fork = await tolva.call<Fork>('POST', `${path}/${threadId}/forks`, { messageId: last?.id });
  await tolva.call('PATCH', `${path}/${threadId}`, { archived: true });
  answers = [['Tea', { text: 'The tea is ready.' }]];
  tolva.engine.clock.advance(HOUR);
  await waitForRuns(1);
  expect((await tolva.messages(threadId)).at(-1)?.text).toBe('The tea is ready.');
  expect((await tolva.messages(fork.body.task.threadId)).at(-1)?.text).toBe(last?.text);
  expect(await readUnread()).toEqual([['The tea is ready.', threadId]]);
});

test('a reminder does not move to a chat whose change of it the user has undone', async () => {
  await plan('Pills');
  const path = `/api/bots/${bot.id}/tasks`;
  const { body } = await tolva.call<{ task: { threadId: string } }>('POST', path, {});
  const { threadId } = body.task;
  // In this mode the removal goes through without a response from the user, and the card it leaves
  // is the one whose id the undo needs.
  await tolva.call('PATCH', `/api/bots/${bot.id}`, { approvalMode: 'full' });
  model.replies = [
    { calls: [toolCall('remove_automation', { name: 'Pills' })] },
    { text: 'Gone.' },
  ];
  await tolva.send('No reminder', { threadId });
  const { card } = (await tolva.waitUntilIdle(threadId)).find((one) => one.card) ?? {};
  await tolva.call('POST', `/api/threads/${threadId}/undo`, { requestId: card?.requestId });
  answers = [['Pills', { text: 'Take your pills.' }]];
  tolva.engine.clock.advance(HOUR);
  await waitForRuns(1);
  // The undo brings the routine back with its original chat. The reminder must not follow the
  // other chat, although that one was the last to touch it.
  expect((await tolva.messages()).at(-1)?.text).toBe('Take your pills.');
});

test('without its chat, and in later talk about it, a reminder stays in the thread of its run', async () => {
  const path = `/api/bots/${bot.id}/tasks`;
  const { body } = await tolva.call<{ task: { threadId: string } }>('POST', path, {});
  const { threadId } = body.task;
  await plan('Pills');
  await plan('Tea', 1, threadId);
  // The row is deleted directly in the database, so the routine for “Tea” still exists while its
  // chat does not.
  tolva.engine.db.run('DELETE FROM threads WHERE id = ?', threadId);
  answers = [
    ['Pills', { text: 'Take your pills.' }],
    ['Tea', { text: 'The tea is ready.' }],
    ['Which ones?', { text: 'The red ones.' }],
  ];
  tolva.engine.clock.advance(HOUR);
  await waitForRuns(2);
  const runThread = async (name: string) =>
    (await runs()).find(({ routineName }) => routineName === name)?.threadId ?? '';
  // “Pills” still has its chat and is reported there. “Tea” has lost its own, so its row leads to
  // the thread of the run.
  expect(await readUnread()).toEqual([
    ['Take your pills.', bot.threadId],
    ['The tea is ready.', await runThread('Tea')],
  ]);

  // A question in the thread of the run is answered in that thread. The chat must still end with
  // the reminder itself, without “The red ones.”
  await tolva.send('Which ones?', { threadId: await runThread('Pills') });
  await tolva.waitUntilIdle(await runThread('Pills'));
  expect((await tolva.messages()).at(-1)?.text).toBe('Take your pills.');
});
