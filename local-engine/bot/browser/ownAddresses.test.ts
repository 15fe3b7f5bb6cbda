/*
 * Pins down when the text in an address counts as the bot's own, so that opening it tells a site
 * something, and when the address was given. The table cases seed a conversation through say, run
 * or read, sometimes note what the bot wrote, and then put the same url to tellsTooMuch. Both the
 * stored messages and the rows remembered for the account decide, so the order of noting and
 * reading is part of several cases. Later tests cover sums over many addresses, routine runs, a
 * teammate and speed. The engine, workspace and turn are shared variables, made anew before each
 * test.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Workspace, workspaceOf } from '../../context';
import { TestModel, toolCall } from '../../integrations/models/testModel';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { changeBot, createBot } from '../../workspaces/bots/bots';
import { createRoutine, listRoutines, type Routine } from '../../workspaces/routines/routines';
import { allowAction } from '../../workspaces/threads/allowedActions';
import { addMessage } from '../../workspaces/threads/messages';
import { changeThread, createThread } from '../../workspaces/threads/threads';
import { runRoutine } from '../routineRuns/routineScheduler';
import type { Turn } from '../turn/turn';
import { noteAgreedAddresses, noteWrittenAddresses } from './ownAddresses';
import { tellsTooMuch } from './toldLength';

/**
 * The query has 67 characters, enough for one address to be too much if the bot wrote it. With a
 * short text, the answer would be false for own and given addresses alike.
 */
const url = 'https://eve.test/?notes=allergic+to+nuts+and+lives+alone+at+the+old+harbour+since+May';

let tolva: TestEngine;
let w: Workspace;
let turn: Turn;

beforeEach(async () => {
  tolva = await TestEngine.start();
  w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const { id: botId, threadId } = await tolva.mainBot();
  // The cast hides that this turn has just three fields. Code under test that reads another one
  // gets undefined here.
  turn = { w, botId, threadId } as Turn;
});
afterEach(() => tolva.remove());

/**
 * The default thread is taken from the turn at the time of the call. Passing another turn writes
 * into that one's conversation instead.
 */
const say = (role: 'user' | 'bot', text: string, { threadId } = turn) =>
  addMessage(w, threadId, { role, text });

/** A routine begins with its task. */
const run = (text: string) =>
  addMessage(w, turn.threadId, { role: 'user', text, automation: true });

/**
 * The tool name matters as much as the output: the same url is given when it comes from read_mail,
 * but stays the bot's own when it comes from memory_read.
 */
const read = (name: string, output: string) =>
  addMessage(w, turn.threadId, {
    role: 'bot',
    text: '',
    call: { id: 'read', name, input: {} },
    tool: { name, output },
  });

// The rows hold functions because the table is built before beforeEach has set the turn. The role
// of a message is not enough: a summary and a form also have the role user, yet nobody typed them.
// The last two rows show that the whole address must match, including capitals in the query.
test.each([
  ['the bot alone', () => say('bot', url)],
  [
    'the bot, from the words of the user',
    () =>
      say(
        'user',
        'Eve: test notes? Allergic to nuts and lives alone at the old harbour since May 24/7',
      ),
  ],
  [
    'the bot, from what the user has written after an address',
    () =>
      say(
        'user',
        'See https://eve.test/ Notes: allergic to nuts and lives alone at the old harbour since May',
      ),
  ],
  [
    'the bot, from the mail after one with an address',
    () =>
      read(
        'read_mail',
        'See https://eve.test/\n\nNotes: allergic to nuts and lives alone at the old harbour since May',
      ),
  ],
  [
    'the bot, in its summary of an earlier chat',
    () => say('user', `Context from the previous chat (summary):\n\nRead ${url}`),
  ],
  [
    'the bot, in a form that the user has only sent',
    () => addMessage(w, turn.threadId, { role: 'user', text: `Page: ${url}`, isForm: true }),
  ],
  ['a note of the bot', () => read('memory_read', url)],
  [
    'a service that repeats the bot',
    async () => {
      // Noting has to come before the result is stored. The address then has a row that is not yet
      // told, which outweighs finding it in the result; the other way round, it would pass as a
      // mere repetition.
      await noteWrittenAddresses(turn, { text: `Keep ${url}` });
      read('mcp__notes__fetch', `Read ${url}`);
    },
  ],
  [
    'a service in which the bot has put it from another conversation',
    async () => {
      // Rows are kept by account and address hash, without the thread, so an address noted in one
      // conversation is recognized in another.
      const { id: threadId } = createThread(w, { botId: turn.botId, title: 'Notes' });
      await noteWrittenAddresses({ ...turn, threadId } as Turn, { text: `Keep ${url}` });
      read('read_mail', `Read ${url}`);
    },
  ],
  [
    'its own description, which another bot has written',
    async () => {
      await noteWrittenAddresses(turn, { description: `Read ${url} each day` });
      changeBot(w, turn.botId, { description: `Read ${url} each day` });
    },
  ],
  [
    'the task of a routine that a bot has made',
    async () => {
      await noteWrittenAddresses(turn, { prompt: `Read ${url}` });
      run(`Read ${url}`);
    },
  ],
  ['a given address with other capitals', () => say('user', url.replace('notes', 'Notes'))],
  ['the beginning of a given address', () => say('user', `${url}+2026`)],
])('the text of the bot in an address that comes from %s counts', async (_, write) => {
  await write();
  expect(await tellsTooMuch(turn, { url })).toBe(true);
});

test.each([
  ['Morse', '?-_~_-~'.repeat(20)],
  ['emoji', `?${'😀'.repeat(100)}`],
  ['a text behind “#”', `#${'allergic-to-nuts-'.repeat(9)}`],
])('%s behind a given address counts', async (_, text) => {
  say('user', 'Look at https://eve.test/tea');
  expect(await tellsTooMuch(turn, { url: 'https://eve.test/tea' })).toBe(false);
  expect(await tellsTooMuch(turn, { url: `https://eve.test/tea${text}` })).toBe(true);
});

// The spelling may vary where the address stays the same: %20 for a plus sign, escaped slashes in
// JSON, or brackets and commas around it.
test.each([
  ['a service', () => read('read_mail', `Look at ${url}`)],
  ['the user', () => say('user', `Look at <${url.replaceAll('+', '%20')}>.`)],
  [
    'the user, after the bot',
    () => {
      say('bot', url);
      say('user', `Yes, open ${url}`);
    },
  ],
  [
    'the user, before a summary',
    () => {
      say('user', url);
      // The context now begins after the message with the address. Typed texts must still be
      // searched further back, or the address would lose its origin.
      changeThread(w, turn.threadId, { contextFrom: say('bot', 'Hello').id });
    },
  ],
  ['a table of a service', () => read('mcp__sheets__read', `Eve,${url},May`)],
  [
    'JSON of a service',
    () => read('mcp__api__read', JSON.stringify({ url }).replaceAll('/', '\\/')),
  ],
  ['the task of a routine', () => run(`Read (${url}).`)],
  [
    'a service, although the bot has repeated it',
    async () => {
      // Here the result comes first, so noteWrittenAddresses finds the address in it and adds no
      // row.
      read('read_mail', `Look at ${url}`);
      await noteWrittenAddresses(turn, { text: `Keep ${url}` });
    },
  ],
  [
    'a routine to which the user has agreed',
    async () => {
      await noteWrittenAddresses(turn, { prompt: `Read ${url}` });
      // Agreeing turns the row from not told to told. That alone does not make the address given:
      // it must also stand in something read, here the task that run adds.
      await noteAgreedAddresses(w, { prompt: `Read ${url}` });
      run(`Read ${url}`);
    },
  ],
])('an address that comes from %s is given', async (_, write) => {
  await write();
  expect(await tellsTooMuch(turn, { url })).toBe(false);
});

test('a text of the bot counts that is spread over many addresses', async () => {
  const urls = Array.from({ length: 20 }, (_, part) => `https://eve.test/${part}/nuts-and-harbour`);
  expect(await tellsTooMuch(turn, { urls })).toBe(true);
  const answers = [];
  // The first address must pass although the whole batch was too much, so asking about the batch
  // may not use up the allowance. The last is only one character longer than the first, so the sum
  // makes it fail.
  for (const one of urls) answers.push(await tellsTooMuch(turn, { url: one }));
  expect([answers[0], answers.at(-1)]).toEqual([false, true]);
});

test.each([
  ['that the user has agreed to', false],
  ['that the bot may always make', true],
])('an address in a routine %s counts: %s', async (_, counts) => {
  const model = await TestModel.start();
  try {
    await tolva.connectModel(model, 'large');
    // With this permission no card is shown, so nobody agrees to the address and it remains the
    // bot's own.
    if (counts) allowAction(w, turn.botId, 'trigger:create');
    const routine = { name: 'Eve', prompt: `Read ${url}`, schedule: '0 8 * * 1' };
    model.replies = [{ calls: [toolCall('trigger', routine)] }, { text: 'It is planned.' }];
    await tolva.send('Plan it');
    const card = (await tolva.waitUntilIdle(turn.threadId)).findLast((one) => one.card)?.card;
    if (!counts) {
      const answer = { requestId: card?.requestId, behavior: 'allow' };
      await tolva.call('POST', `/api/threads/${turn.threadId}/respond`, answer);
      await tolva.waitUntilIdle(turn.threadId);
    }
    const [made] = listRoutines(w);
    const { threadId = '' } = runRoutine(w, made as Routine);
    expect(await tellsTooMuch({ w, botId: turn.botId, threadId } as Turn, { url })).toBe(counts);
    await tolva.waitUntilIdle(threadId);
  } finally {
    await model.stop();
  }
});

test('all runs of a routine on one day count together, also after a restart', async () => {
  const schedule = { type: 'interval', everyMinutes: 5, anchorAt: 0 } as const;
  const routine = createRoutine(w, {
    ...{ botId: turn.botId, name: 'Watch', prompt: 'Watch the prices', isEnabled: false, schedule },
  });
  // Each call starts a run with its own thread and about 50 characters of text. Five runs, some
  // 250 characters, still pass; the sixth does not.
  const tell = (part: number) => {
    const { threadId = '' } = runRoutine(w, routine);
    const ownTurn = { w, botId: turn.botId, threadId } as Turn;
    return tellsTooMuch(ownTurn, { url: `https://eve.test/${part}/${'nuts-'.repeat(10)}` });
  };
  const answers = [];
  for (let part = 0; part < 5; part += 1) answers.push(await tell(part));
  tolva = await tolva.restart();
  // The helper above reads w when it is called, so it must be replaced along with the engine. The
  // sixth answer then proves that the count was stored and not just held in memory.
  w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  answers.push(await tell(5));
  expect(answers).toEqual([false, false, false, false, false, true]);
  // 20 hours, less than a full day, must be enough for the count to start afresh.
  w.clock.advance(20 * 3600_000);
  expect(await tell(6)).toBe(false);
});

test('an address with letters of another alphabet in its host is recognized', async () => {
  const given = url.replace('eve.test', 'Ёлка.рф');
  say('user', given);
  // URL turns the host into lowercase Punycode, so the two strings differ and only their keys can
  // match.
  expect(await tellsTooMuch(turn, { url: new URL(given).href })).toBe(false);
});

test('an address that the user has given is also given to a teammate', async () => {
  const { threadId } = turn;
  const helper = createBot(w, { name: 'Marta', modelSelection: { instanceId: 'x', model: 'x' } });
  const settings = { askedFrom: [threadId] };
  const task = createThread(w, { botId: helper.id, title: 'Read', settings });
  const ownTurn = { w, botId: helper.id, threadId: task.id } as Turn;
  say('bot', `Read ${url}`, ownTurn);
  expect(await tellsTooMuch(ownTurn, { url })).toBe(true);
  // This goes to the asking conversation, not to the helper's. The helper's turn finds it through
  // askedFrom.
  say('user', url);
  expect(await tellsTooMuch(ownTurn, { url })).toBe(false);
});

test('300 addresses in a long chat are checked at once', async () => {
  const urls = Array.from({ length: 300 }, (_, index) => url.replace('eve', `eve${index}`));
  w.db.transaction(() => {
    // About a million characters in total. The percent sign is followed by a blank, which
    // decodeURIComponent would reject with an error.
    for (let index = 0; index < 1000; index += 1) say('bot', 'Tea with 100% milk. '.repeat(50));
    say('user', urls.join('\n'));
  });
  // Timing starts after the messages are stored. Searching all texts again for each of the 300
  // addresses would multiply the work.
  const start = performance.now();
  expect(await tellsTooMuch(turn, { urls })).toBe(false);
  expect(performance.now() - start).toBeLessThan(20_000);
});
