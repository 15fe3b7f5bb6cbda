/*
 * Checks whether `tellsTooMuch` treats the text in an address as the bot's own or as given by
 * somebody else. The tests write messages straight into a thread with `say` and `read`, without a
 * model, and then ask for the decision: true means that the bot would tell too much, false that it
 * may go on. Who wrote the address, and in what order, decides most cases.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Workspace, workspaceOf } from '../../context';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { createBot } from '../../workspaces/bots/bots';
import { addMessage } from '../../workspaces/threads/messages';
import { changeThread, createThread } from '../../workspaces/threads/threads';
import type { Turn } from '../turn/turn';
import { tellsTooMuch } from './ownAddresses';

/**
 * Long enough to be too much at once if the bot wrote it, so one call settles a case.
 */
const url = 'https://eve.test/?notes=allergic+to+nuts+and+lives+alone+at+the+old+harbour+since+May';

let tolva: TestEngine;
let w: Workspace;
let turn: Turn;

beforeEach(async () => {
  tolva = await TestEngine.start();
  w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const { id: botId, threadId } = await tolva.mainBot();
  turn = { w, botId, threadId } as Turn;
});
afterEach(() => tolva.remove());

/**
 * The default is evaluated at each call, so it uses the `turn` of the current test.
 */
const say = (role: 'user' | 'bot', text: string, { threadId } = turn) =>
  addMessage(w, threadId, { role, text });

/**
 * The tool's name decides whether its output can give an address: "read_mail" and names with
 * "mcp__" can, "memory_read" cannot.
 */
const read = (name: string, output: string) =>
  addMessage(w, turn.threadId, {
    role: 'bot',
    text: '',
    call: { id: 'read', name, input: {} },
    tool: { name, output },
  });

// Words alone do not give an address. Of the user's sentence that ends in "24/7", only that last
// part looks like one, and it is kept as "247", which does not contain the address.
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
    () => {
      // Without its punctuation, the bot's text still matches the address once both are
      // normalized. It comes before the service's output, so the service merely repeats it.
      say('bot', url.replace(/[./?=+]/g, ' '));
      read('mcp__notes__fetch', `Read ${url.toUpperCase()}`);
    },
  ],
])('the text of the bot in an address that comes from %s counts', async (_, write) => {
  write();
  expect(await tellsTooMuch(turn, { url })).toBe(true);
});

test.each([
  ['a service', () => read('read_mail', `Look at ${url}`)],
  ['the user', () => say('user', `Look at <${url.replaceAll('+', '%20')}>.`)],
  [
    'the user, after the bot',
    () => {
      // For services the order counts, but what the user has typed gives an address even if the
      // bot wrote it first.
      say('bot', url);
      say('user', `Yes, open ${url}`);
    },
  ],
  [
    'the user, before a summary',
    () => {
      // The texts of the user are read from the whole thread, including those before the point
      // where the context now starts.
      say('user', url);
      changeThread(w, turn.threadId, { contextFrom: say('bot', 'Hello').id });
    },
  ],
])('an address that comes from %s is given', async (_, write) => {
  write();
  expect(await tellsTooMuch(turn, { url })).toBe(false);
});

test('a text of the bot counts that is spread over many addresses', async () => {
  const urls = Array.from({ length: 20 }, (_, part) => `https://eve.test/${part}/nuts-and-harbour`);
  expect(await tellsTooMuch(turn, { urls })).toBe(true);
  const answers = [];
  // The refused call above has added nothing to the count, so the first address still passes. Each
  // one that passes adds its length, until a later one is too much. The calls must therefore run
  // in order.
  for (const one of urls) answers.push(await tellsTooMuch(turn, { url: one }));
  expect([answers[0], answers.at(-1)]).toEqual([false, true]);
});

test('an address with letters of another alphabet in its host is recognized', async () => {
  const given = url.replace('eve.test', 'Ёлка.рф');
  say('user', given);
  // `URL` converts the host to its ASCII form, so the check has to convert it back to find what
  // the user typed.
  expect(await tellsTooMuch(turn, { url: new URL(given).href })).toBe(false);
});

test('an address that the user has given is also given to a teammate', async () => {
  const { threadId } = turn;
  const helper = createBot(w, { name: 'Marta', modelSelection: { instanceId: 'x', model: 'x' } });
  // This links the helper's task to the first thread, whose user then counts as a source for the
  // helper too.
  const settings = { askedFrom: [threadId] };
  const task = createThread(w, { botId: helper.id, title: 'Read', settings });
  const ownTurn = { w, botId: helper.id, threadId: task.id } as Turn;
  say('bot', `Read ${url}`, ownTurn);
  expect(await tellsTooMuch(ownTurn, { url })).toBe(true);
  say('user', url);
  expect(await tellsTooMuch(ownTurn, { url })).toBe(false);
});

test('300 addresses in a long chat are checked at once', async () => {
  const urls = Array.from({ length: 300 }, (_, index) => url.replace('eve', `eve${index}`));
  w.db.transaction(() => {
    for (let index = 0; index < 1000; index += 1) say('bot', 'Tea with 100% milk. '.repeat(50));
    // All 300 addresses are found in this message, so the check can end before it normalizes the
    // million characters of the bot.
    say('user', urls.join('\n'));
  });
  const start = performance.now();
  expect(await tellsTooMuch(turn, { urls })).toBe(false);
  expect(performance.now() - start).toBeLessThan(1000);
});
