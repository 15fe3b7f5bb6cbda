/*
 * Checks how the notes of a bot and the shared team memory behave, from text helpers up to whole
 * conversations with a running engine. Each test gets its own engine, held in a variable that a
 * restart has to replace. Conversations go through the HTTP API, either with the practice bot or
 * with a scripted model whose replies are queued before the question. That model also records the
 * requests it gets, so a test can compare what the engine sent. Where an exact date matters, it
 * comes from the engine's clock or from a replaced one.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { expectSinglePass } from '../../../src/engine/testSpeed';
import { localDateTimeOf } from '../../base/texts/timeZone';
import { workspaceOf } from '../../context';
import { type Reply, TestModel, toolCall } from '../../integrations/models/testModel';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';
import { listLatestFacts } from '../../workspaces/memory/latestFacts';
import { changeNote, truncateText } from '../../workspaces/memory/memory';
import {
  extractFacts,
  findMatchingLine,
  findSimilarLines,
  replaceLine,
} from '../../workspaces/memory/noteLines';

/**
 * A test that restarts the engine must assign the result here, because `afterEach` removes
 * whatever engine this variable holds at the end.
 */
let tolva: TestEngine;
/**
 * Read once per test. The ids stay valid after a restart, which the test of the moved facts relies
 * on.
 */
let bot: { id: string; threadId: string };
beforeEach(async () => {
  tolva = await TestEngine.start();
  bot = await tolva.mainBot();
});
afterEach(() => tolva.remove());

/**
 * Gives undefined for a note that does not exist, which is how a test sees that a note is gone.
 * The path goes into the query unescaped, so it may only have characters that need no escaping.
 */
const read = async (path = 'MEMORY.md') =>
  (await tolva.call('GET', `/api/bots/${bot.id}/memory/file?path=${path}`)).body.text;
/**
 * Replaces the whole main note. Lines written this way get no date, unlike the facts that the bot
 * notes.
 */
const write = (text: string) =>
  tolva.call('PUT', `/api/bots/${bot.id}/memory/file`, { path: 'MEMORY.md', text });
/** A note without the dates of its facts. */
const facts = async (path?: string) =>
  String(await read(path)).replaceAll(/ \(\d{4}-\d\d-\d\d\)$/gm, '');
const respond = (message: MessageRecord, behavior: string) =>
  tolva.call('POST', `/api/threads/${bot.threadId}/respond`, {
    requestId: message.card?.requestId,
    behavior,
  });

interface Entry {
  id: string;
  name: string;
  status: string;
  revision: number;
}
const team = async () =>
  (await tolva.call<{ entries: Entry[] }>('GET', '/api/team-memory')).body.entries;
/**
 * Sends the revision that the entry had when it was fetched. A test can therefore keep an old
 * entry to provoke a conflict.
 */
const patch = (entry: Entry | undefined, change: object) =>
  tolva.call('PATCH', `/api/team-memory/${entry?.id}`, {
    expectedRevision: entry?.revision,
    ...change,
  });

// The stricter limit wins, and a cut never leaves part of a line or character. Nine bytes would
// reach into “three”, so only the 7 bytes of the first two lines stay. Each “ж” takes 2 bytes, so
// 5 bytes hold two of them.
test.each([
  ['one\ntwo\nthree', 2, 100, 'one\ntwo'],
  ['one\ntwo\nthree', 9, 9, 'one\ntwo'],
  ['жжж', 9, 5, 'жж'],
  ['fits', 1, 4, 'fits'],
])('truncates %j to %i lines and %i bytes: %j', (text, maxLines, maxBytes, part) => {
  expect(truncateText(text, { maxLines, maxBytes })).toBe(part);
});

// Case, bold marks, repeated spaces and dates do not count for a match, and the list marker of the
// line stays. “tea” fits two different lines and “coffee” none, so both give null. In the last
// case the two copies of one fact count as a single match, and “Milk” is not added twice.
test.each([
  ['likes tea', '- **Likes**  tea\n- Likes teapots', '- Milk\n- Likes teapots'],
  ['two dogs', '1. Has two dogs', '1. Milk'],
  ['tea', '- Likes tea\n- Sells tea', null],
  ['coffee', '- Likes tea', null],
  ['Likes tea (2026-12-24)', '- Likes tea (2026-12-01)\n- Milk\n- likes tea', '- Milk'],
])('corrects “%s” only if it matches a single line of the note', (old, note, corrected) => {
  const matchingLine = findMatchingLine([note], old);
  expect(matchingLine && replaceLine(note, matchingLine, 'Milk')).toBe(corrected);
});

// A single plain line or the items of a list count as facts. Several lines without list markers
// are a text rather than facts, and 301 characters are too long for one.
test.each([
  ['Emma likes tea', ['Emma likes tea']],
  ['- Emma likes tea\n- Tom has a dog\n', ['Emma likes tea', 'Tom has a dog']],
  ['Dear Anna\nThank you', []],
  ['x'.repeat(301), []],
])('extracts from %j the short facts %j', (text, facts) => {
  expect(extractFacts(text)).toEqual(facts);
});

// Sharing most words makes two lines similar: “peanuts” and “nuts” differ, but the rest of the
// sentence is the same. A shared name or a shared “I” is not enough.
test.each([
  ['Emma is allergic to peanuts', '- Emma is allergic to nuts (2026-12-01)', 1],
  ['Emma is allergic to peanuts', '- Emma lives with her brother in Berlin', 0],
  ['I have two dogs', '- I like tea', 0],
])('finds for “%s” in “%s” similar lines: %i', (fact, note, count) => {
  expect(findSimilarLines(note, [fact])).toHaveLength(count);
});

test('the practice bot remembers, corrects and forgets facts, and keeps text of the user', async () => {
  await write('# About me\n\n- Two dogs');
  await tolva.ask('Remember that I like long walks');
  expect(await read()).toMatch(
    /^# About me\n\n- Two dogs\n- I like long walks \(\d{4}-\d\d-\d\d\)\n$/,
  );
  // The change is reported in a digest message after the answer, so the last message is not the
  // bot's reply.
  const { kind, digest } = (await tolva.messages()).at(-1) ?? {};
  expect([kind, digest?.memory]).toEqual(['digest', [{ path: 'MEMORY.md', kind: 'updated' }]]);
  expect((await tolva.ask('Remember that I like long walks')).text).toMatch(/know that already/);
  await tolva.ask('Please update this in your memory: "Two dogs" → Three dogs');
  // Asks in Russian, with other quotation marks, to forget the fact, and adds that no files should
  // be deleted. The extra sentence must not keep the bot from removing the line.
  await tolva.ask(
    'Пожалуйста, забудь из своей памяти: «I like long walks». Файлы не удаляй — только перестань использовать этот факт.',
  );
  // The corrected fact keeps its place below the heading, and the user's heading survives both
  // changes.
  expect(await facts()).toBe('# About me\n\n- Three dogs\n');
  expect((await tolva.ask('Please forget this from your memory: "Cats"')).text).toMatch(
    /can't find that/,
  );
  expect((await tolva.ask('What do you remember about me?')).text).toContain('- Three dogs');
});

test('correcting a fact changes it in the main note and in the note of its topic', async () => {
  const model = await TestModel.start();
  const note = (input: object): Reply => ({
    calls: [toolCall('memory_update', input)],
  });
  // The 30 repeated sentences alone have 390 characters, so this is no short fact and goes into
  // the note of its topic. It contains the same sentence as the main note, so that one correction
  // has to reach both.
  const diary = `Our week\n\nEmma is allergic to nuts\n\n${'We ate well. '.repeat(30)}`;
  try {
    await tolva.connectModel(model, 'large');
    model.replies = [
      note({ fact: 'Emma is allergic to nuts', topic: 'family' }),
      note({ fact: diary, topic: 'family' }),
      note({ fact: 'Emma is allergic to peanuts' }),
      note({ fact: 'Emma is allergic to peanuts', replaces: 'Emma is allergic to nuts' }),
      { text: 'Peanuts it is.' },
    ];
    await tolva.ask('Only peanuts, in fact');
    // The last request holds the results of all earlier calls in their order. Index 2 belongs to
    // the third call, which notes the new fact without `replaces` and is told about the similar
    // line.
    const results = model.requests.at(-1)?.messages.filter(({ role }) => role === 'tool');
    expect(results?.at(2)?.content).toContain('- Emma is allergic to nuts');
  } finally {
    // Stops the model even if an expectation above has failed.
    await model.stop();
  }
  // Exactly one line is left, although the new fact was sent twice: once alone and once as a
  // correction.
  expect(await facts()).toBe('- Emma is allergic to peanuts\n');
  expect(await read('memory/family.md')).toContain('\nEmma is allergic to peanuts\n');
});

test('the model reads a new note once, with the next question', async () => {
  const model = await TestModel.start();
  await tolva.connectModel(model, 'large');
  // Takes the date in the time zone of the workspace, as the engine does when it dates a fact.
  const [date] = localDateTimeOf(
    workspaceOf(tolva.engine, LOOPBACK_ACCOUNT),
    tolva.engine.clock.now(),
  );
  const week = 'Monday:\nSwim\nTuesday:\nSwim';
  for (const [input, news] of [
    [{ fact: 'Likes tea' }, `What you have noted about the user:\n- Likes tea (${date})`],
    [{ fact: 'Has a dog' }, `- Has a dog (${date})`],
    [{ fact: week, topic: 'week' }, `memory/week.md:\n${week}`],
  ] as const) {
    // The first question uses up two replies, the tool call and “Noted.”, and the second question
    // gets “Yes.”.
    model.replies = [
      { calls: [toolCall('memory_update', input)] },
      { text: 'Noted.' },
      { text: 'Yes.' },
    ];
    await tolva.ask('Note this');
    await tolva.ask('Is it there?');
    // Only what is new since the last question may appear. The second round thus shows the dog but
    // not the tea again, and the third shows a whole new note under its path, with both “Swim”
    // lines.
    expect(model.requests.at(-1)?.messages.at(-1)?.content).toBe(
      `[New in your notes:]\n<notes>\n${news}\n</notes>\n\nIs it there?`,
    );
  }

  // Another version of the last question changes nothing above it.
  const sent = model.requests.at(-1)?.messages ?? [];
  const question = (await tolva.messages()).findLast(({ role }) => role === 'user');
  const { id: botId, threadId } = await tolva.mainBot();
  const path = `/api/bots/${botId}/messages/${question?.id}/edit`;
  model.replies = [{ text: 'Yes.' }];
  await tolva.call('POST', path, { text: 'Is it?', threadId, sendId: crypto.randomUUID() });
  await tolva.waitUntilIdle();
  const sentAgain = model.requests.at(-1)?.messages ?? [];
  // The messages before the question have to stay identical, and the edited question must carry
  // the news again, since it replaces the one that had it.
  expect(sentAgain.slice(0, -1)).toEqual(sent.slice(0, -1));
  expect(sentAgain.at(-1)?.content).toContain('Tuesday:');
  await model.stop();
});

test('short facts from separate notes move into the main note on start, with their dates', async () => {
  // Noon on 1 March 2026, because months count from 0.
  const day = new Date(2026, 2, 1, 12).getTime();
  const put = (path: string, text: string, actor: 'bot' | 'user', days = 0) => {
    // Only `now` is replaced in a copy of the engine, so the note is stored in the same database
    // but dated `days` later.
    const clock = { ...tolva.engine.clock, now: () => day + days * 86_400_000 };
    const w = workspaceOf({ ...tolva.engine, clock } as typeof tolva.engine, accountId);
    changeNote(w, bot.id, { path, text, actor });
  };
  // `put` reads this constant when it is called, so the calls have to stay below this line.
  const accountId = tolva.engine.db.first<{ id: string }>('SELECT id FROM accounts')?.id ?? '';
  put('MEMORY.md', '- Two dogs', 'user');
  put('memory/emma.md', '- Allergic to nuts\n', 'bot');
  put('memory/emma.md', '- Allergic to nuts\n- Emma paints\n', 'bot', 1);
  const list = Array.from({ length: 7 }, (_, index) => `- Book ${index}`).join('\n');
  put('memory/books.md', list, 'bot');
  put('memory/mine.md', '- The code of the gate', 'user');
  tolva = await tolva.restart();
  // The first line gets “Emma:” from the name of its note, because it does not say whom it is
  // about; the second already names her. Each keeps the day on which it was first written,
  // although the later change stored both lines again.
  const moved = '- Emma: Allergic to nuts (2026-03-01)\n- Emma paints (2026-03-02)\n';
  expect(await read()).toBe(`- Two dogs\n${moved}`);
  // The emptied note is gone, whereas the list of seven books stays where it is. So does the note
  // that the user wrote, below.
  expect([await read('memory/emma.md'), await read('memory/books.md')]).toEqual([undefined, list]);
  expect(await read('memory/mine.md')).toBe('- The code of the gate');
  // A second start must not move or add anything again.
  tolva = await tolva.restart();
  expect(await read()).toBe(`- Two dogs\n${moved}`);
});

test('lists the latest fact first, also if the user has another date than UTC', async () => {
  tolva.awayFromMidnight('UTC');
  const home = { 'x-tolva-time-zone': 'America/New_York' };
  // Made for its time zone header; the secret plays no part in this test.
  await tolva.call('POST', '/api/vault/secrets', { name: 'Key', value: 'x', bots: 'all' }, home);
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const [day] = localDateTimeOf(w, w.clock.now());
  const lines = ['- Emma likes nuts', `- Emma is allergic to nuts (${day})`];
  const put = (text: string, actor: 'user' | 'bot') =>
    changeNote(w, bot.id, { path: 'MEMORY.md', text, actor });
  // Two separate changes, so that the undated line is older than the dated one.
  put(`${lines[0]}\n`, 'user');
  put(`${lines.join('\n')}\n`, 'bot');
  expect(listLatestFacts(w, bot.id)).toEqual(lines.toReversed());
});

test('the daily log has one line for each visit, with its time and its first message', async () => {
  const value = 'correct horse';
  const timeZone = 'Asia/Kolkata';
  tolva.awayFromMidnight(timeZone);
  const key = { name: 'Key', value, bots: 'all' };
  await tolva.call('POST', '/api/vault/secrets', key, { 'x-tolva-time-zone': timeZone });
  // Gives hours and minutes on a 24-hour clock, like the lines of the log.
  const getUserTime = () =>
    new Date(tolva.engine.clock.now()).toLocaleTimeString('en-GB', {
      timeZone,
      timeStyle: 'short',
    });
  await tolva.ask(`Good morning, my key is ${value}`);
  await tolva.ask('Thanks');
  // 25 hours later it is another day for the user, so the next message starts a new visit and a
  // new log.
  await tolva.call('POST', '/__control', { do: 'advance', ms: 25 * 3600_000 });
  // The minute can change while the bot answers, so the times before and after are both accepted.
  const from = getUserTime();
  await tolva.ask('Plan the garden');
  const to = getUserTime();
  const { logs } = (
    await tolva.call<{ logs: { path: string }[] }>('GET', `/api/bots/${bot.id}/memory`)
  ).body;
  const texts = await Promise.all(logs.map(({ path }) => read(path)));
  // “Thanks” belongs to the first visit and gets no line. The secret value is hidden in the log.
  expect(texts).toEqual([
    expect.stringMatching(/^- \d\d:\d\d Good morning, my key is •••\n$/),
    expect.stringMatching(`^- (${from}|${to}) Plan the garden\n$`),
  ]);
});

test('a fact proposed for all bots can be accepted on its card or in the team memory', async () => {
  const propose = (name: string) => tolva.ask(`Remember for all: ${name} is our accountant`);
  const card = await propose('Anna');
  expect(card.card).toMatchObject({ requestType: 'permission', allowSession: false });
  expect(await team()).toMatchObject([{ name: 'Anna', status: 'proposed' }]);
  await respond(card, 'allow');
  await tolva.waitUntilIdle();
  expect(await team()).toMatchObject([{ name: 'Anna', status: 'accepted' }]);

  // A refused proposal disappears, so only Anna is left.
  await respond(await propose('Ben'), 'deny');
  await tolva.waitUntilIdle();
  expect(await team()).toHaveLength(1);

  await propose('Cleo');
  // The open proposal comes before the accepted Anna in the list.
  const [cleo] = await team();
  expect((await patch(cleo, { accept: true })).status).toBe(200);
  // Accepting the entry in the team memory also answers the card that is still open in the
  // conversation.
  const answered = (await tolva.waitUntilIdle()).findLast(({ card }) => card)?.card;
  expect(answered).toMatchObject({ title: expect.stringContaining('Cleo'), answered: 'Allow' });
  // `cleo` still has the revision from before it was accepted, so this change is refused as a
  // conflict.
  expect((await patch(cleo, { kind: 'person', name: 'Cleo', detail: 'Late' })).status).toBe(409);
  const [anna] = await team();
  await patch(anna, { status: 'deleted' });
  expect(await team()).toMatchObject([{ name: 'Cleo', status: 'accepted' }]);
});

test('a model gets only the notes that fit, and reads and changes the rest with tools', async () => {
  const model = await TestModel.start();
  const call = (name: string, input: object): Reply => ({
    calls: [toolCall(name, input)],
  });
  const getSystemPrompt = (index = -1) => String(model.requests.at(index)?.messages[0]?.content);
  const results = () =>
    model.requests
      .at(-1)
      ?.messages.filter(({ role }) => role === 'tool')
      .map(({ content }) => content);
  try {
    await tolva.connectModel(model, 'large');
    // In this mode the proposal for the team is stored without a card, so the turn runs to its end
    // without an answer from the user.
    await tolva.call('PATCH', `/api/bots/${bot.id}`, { approvalMode: 'full' });
    const lines = Array.from({ length: 230 }, (_, index) => `- Fact ${index + 1}`);
    await write(lines.join('\n'));
    const fact = { kind: 'person', name: 'Anna', detail: 'Accountant' };
    const travelNote = `How to travel\n\n${'By train, never by plane. '.repeat(20)}`.trim();
    await tolva.call('POST', '/api/team-memory', fact);

    model.replies = [
      call('memory_read', { path: 'MEMORY.md', line: 201 }),
      call('memory_update', { fact: travelNote, topic: 'Travel' }),
      call('memory_update', { fact: '', replaces: 'Fact 7' }),
      call('memory_update', { fact: 'Fact seven', replaces: 'Fact 7' }),
      call('propose_team_memory', { ...fact, name: 'Ben' }),
      { text: 'Done.' },
    ];
    expect((await tolva.ask('Tidy your notes')).text).toBe('Done.');
    expect(getSystemPrompt(0)).toContain('- Fact 200\n[This is not all');
    expect(getSystemPrompt(0)).not.toContain('Fact 201');
    expect(results()).toEqual([
      lines.slice(200).join('\n'),
      'Noted.',
      'Forgotten.',
      expect.stringMatching(/No single line/),
      expect.stringMatching(/^Proposed/),
    ]);
    // The prompt of the last request already lists the note made earlier in the same turn. Anna
    // was added by the user, but Ben is only proposed and must not appear.
    expect(getSystemPrompt()).toContain('memory/travel.md');
    expect(getSystemPrompt()).toContain('- Anna (person): Accountant');
    expect(getSystemPrompt()).not.toContain('Ben');
    expect(await read('memory/travel.md')).toBe(`${travelNote}\n`);
  } finally {
    await model.stop();
  }
});

test('compares a long text with a long note without blocking the engine', async () => {
  await write('a\n'.repeat(100_000));
  // These are 30,000 words against 100,000 lines. Comparing each word with each line would take 3
  // billion steps.
  const text = `Remember that ${'this is long '.repeat(10_000)}`;
  await expectSinglePass(() => tolva.ask(text));
});
