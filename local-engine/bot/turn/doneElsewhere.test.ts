/*
 * Runs an engine against a scripted model and a note service to check what a chat knows of calls
 * that were decided, done, failed or undone in its copies and other versions. A typical test
 * queues replies, asks for a note so that a card opens, then forks or edits the chat and answers
 * the card in one place. It then reads the last request the model got, to see what the bot was
 * told, and the kept notes or routines, to see what really ran. Replies are used up in order, so a
 * queue has to match the steps that follow it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { workspaceOf } from '../../context';
import type { NotesService } from '../../integrations/connectors/testing/notesService';
import { type Reply, type TestModel, toolCall } from '../../integrations/models/testModel';
import type { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';
import { listThreadFiles } from '../../workspaces/threads/attachments';
import { requireThread } from '../../workspaces/threads/threads';
import { hasStoredResult } from './longResult';
import { startNotesBot } from './testNotesBot';

/**
 * These are set anew before each test. A test that restarts the engine has to assign the result to
 * `tolva`, because the helpers and the teardown read it from here.
 */
let tolva: TestEngine;
let model: TestModel;
let service: NotesService;
let bot: { id: string; threadId: string };

beforeEach(async () => {
  ({ tolva, model, service, bot } = await startNotesBot());
});
afterEach(async () => {
  // The engine goes first, so it does not outlive the model and the service that it calls.
  await tolva.remove();
  await Promise.all([model.stop(), service.stop()]);
});

/**
 * Several texts make several calls in one response, not several responses.
 */
const add = (...texts: string[]): Reply => ({
  calls: texts.map((text) => toolCall('mcp__notes__add_note', { text })),
});
const say = (text: string): Reply => ({ text });
/**
 * Digests are skipped because one can follow the answer, and the tests want the answer or the card
 * itself.
 */
const answerIdle = async (threadId = bot.threadId) =>
  (await tolva.waitUntilIdle(threadId)).findLast(({ kind }) => kind !== 'digest') as MessageRecord;
async function ask(text: string, threadId = bot.threadId): Promise<MessageRecord> {
  await tolva.send(text, { threadId });
  return answerIdle(threadId);
}
/**
 * Answers the card by the request id in the message it is given. A card that has asked again needs
 * a fresh message from `readCard`, since its old id is no longer accepted.
 */
async function decide(
  { card }: MessageRecord,
  answer: object,
  threadId = bot.threadId,
): Promise<MessageRecord> {
  const body = { requestId: card?.requestId, ...answer };
  await tolva.call('POST', `/api/threads/${threadId}/respond`, body);
  return answerIdle(threadId);
}
const allow = (question: MessageRecord, more = {}, threadId = bot.threadId) =>
  decide(question, { behavior: 'allow', ...more }, threadId);
/**
 * The new chat ends at the given message, so whatever happens in the source after that message is
 * missing from the copy's own history.
 */
async function fork({ id }: MessageRecord, threadId = bot.threadId): Promise<string> {
  const path = `/api/bots/${bot.id}/tasks/${threadId}/forks`;
  const { body } = await tolva.call<{ task: { threadId: string } }>('POST', path, {
    messageId: id,
  });
  return body.task.threadId;
}
/**
 * Takes the first message with exactly this text, so a text that a test looks up should be unique
 * in its chat up to there.
 */
const findAsked = async (text: string, threadId = bot.threadId) =>
  (await tolva.messages(threadId)).find((one) => one.text === text) as MessageRecord;
/**
 * The edited question becomes another version beside the old one, and the bot answers it anew.
 * Passing the same text twice therefore just has the answer written again.
 */
async function edit(from: string, text: string, threadId = bot.threadId): Promise<MessageRecord> {
  const change = { text, threadId, sendId: crypto.randomUUID() };
  const path = `/api/bots/${bot.id}/messages/${(await findAsked(from, threadId)).id}/edit`;
  await tolva.call('POST', path, change);
  return answerIdle(threadId);
}
const switchTo = async (text: string) =>
  tolva.call('POST', `/api/bots/${bot.id}/active-branch`, {
    threadId: bot.threadId,
    messageId: (await findAsked(text)).id,
  });
const lastRequest = () => model.requests.at(-1)?.messages ?? [];
/**
 * JSON escapes line breaks, so the whole request is one line and `.*` in a pattern can run from
 * one message into the next. This is how the tests check order.
 */
const lastMessages = () => JSON.stringify(lastRequest());

/** Asks for a note, and talks about something else while the card is open. */
async function leaveOpen(
  threadId = bot.threadId,
): Promise<[question: MessageRecord, talk: MessageRecord]> {
  // The first reply opens the card and the second answers the weather question. A fork at `talk`
  // thus holds the question but nothing that is decided later.
  model.replies = [add('R1'), say('Sunny.')];
  return [await ask('Note R1', threadId), await ask('What is the weather?', threadId)];
}

const compact = (threadId = bot.threadId) =>
  tolva.call('POST', `/api/threads/${threadId}/compact`, {});
/**
 * A line break inside a message shows up here as one or more backslashes and an `n`, depending on
 * how often the text was escaped. The result must come before the new question.
 */
const isDone = /<output>\\+nmcp__notes__add_note.*R1.*Note 1 is kept\..*Is R1 noted/;
const isOpen = /The user has not answered this\./;

// The function in each row runs between the open question and the fork, and the pattern is what
// the model must read in the fork afterwards.
test.each([
  ['is done', async (question: MessageRecord) => void (await allow(question)), isDone],
  [
    'is done, and what the bot did next',
    async (question: MessageRecord) => {
      // With `always`, the yes also covers the next call, so R2 runs without a card and both
      // results are expected in the order they happened.
      model.replies = [add('R2'), say('Both are noted.')];
      await allow(question, { always: true });
    },
    /Note 1 is kept\..*add_note .*R2.*Note 2 is kept\..*Is R1 noted/,
  ],
  [
    'is done, and the chat was summarised before',
    async (question: MessageRecord) => {
      // The first reply becomes the summary, which still calls R1 open. The outcome must follow
      // it, or the model would be left with the outdated state.
      model.replies = [say('R1 waits for a yes.')];
      await compact();
      model.replies = [say('Noted.')];
      await allow(question);
    },
    /R1 waits for a yes\..*R1.*Note 1 is kept\./,
  ],
  [
    'is refused',
    async (question: MessageRecord) => void (await decide(question, { behavior: 'deny' })),
    /The user said no\./,
  ],
  ['is still open', async () => {}, isOpen],
  [
    'is still open, and waits for the owner of what it needs',
    async () => {
      // Moves the card to `$.ownerAsked.card` in the stored record. The inner `json_set` copies
      // the card before the outer `json_remove` drops it, so the nesting cannot be turned round.
      tolva.engine.db.exec(`UPDATE messages SET record = json_remove(json_set(record, '$.ownerAsked',
        json_object('wishId', 'wish', 'card', record -> '$.card')), '$.card')
        WHERE record ->> '$.card.requestType' = 'permission'`);
    },
    isOpen,
  ],
  [
    'is still open, and the chat was summarised',
    async () => {
      model.replies = [say('R1 waits for a yes.')];
      await compact();
    },
    /R1 waits for a yes\..*Is R1 noted/,
  ],
])(
  'in a fork from before the decision, the model reads that a call %s',
  async (_, go, expected) => {
    const [question, talk] = await leaveOpen();
    await go(question);
    const copy = await fork(talk);
    await ask('Is R1 noted?', copy);
    expect(lastMessages()).toMatch(expected);
    expect(lastMessages()).not.toContain('Call it again.');

    // A fork of the fork reads the same, and no page gets the result.
    const sunny = (await tolva.messages(copy)).find(({ text }) => text === 'Sunny.');
    // The restart comes before the second fork, so what that fork reads cannot depend on anything
    // the first engine held in memory.
    tolva = await tolva.restart();
    await ask('Is R1 noted?', await fork(sunny as MessageRecord, copy));
    expect(lastMessages()).toMatch(expected);
    expect(JSON.stringify(await tolva.messages(copy))).not.toContain('Note 1 is kept');
  },
);

test('the model learns of a yes whose turn was stopped before the call', async () => {
  model.replies = [add('R1')];
  const question = await ask('Note R1');
  // All places are taken, so the turn has to wait.
  const { slots } = tolva.engine.turns;
  // Just the next request for a place waits for ever. The later questions in this test get a place
  // as usual.
  vi.spyOn(slots, 'acquire').mockReturnValueOnce(new Promise(() => {}));
  const body = { requestId: question.card?.requestId, behavior: 'allow' };
  await tolva.call('POST', `/api/threads/${bot.threadId}/respond`, body);
  await tolva.call('POST', `/api/bots/${bot.id}/interrupt`, { threadId: bot.threadId });
  for (const text of ['Is R1 noted?', 'Are you sure?']) {
    await ask(text);
    // Two parts after the split mean that the sentence occurs once: the second question keeps what
    // was told with the first and does not add it again.
    expect(lastMessages().split('The user said yes, but nothing')).toHaveLength(2);
  }
  expect(service.notes).toEqual([]);
});

test('the model asks before it repeats an approved call that never ran', async () => {
  model.replies = [add('R1'), say('Noted.')];
  await allow(await ask('Note R1'));
  // Takes the call out of the stored activity. The approval stays, but the history no longer
  // proves that the call ran, so the model has to be told to ask.
  tolva.engine.db.exec(
    "UPDATE messages SET record = json_remove(record, '$.call') WHERE record ->> '$.kind' = 'activity'",
  );
  await ask('Is R1 noted?');
  expect(lastMessages()).toMatch(/nothing here shows that this has been done\. Ask them/);
});

test('what is told after a summary stays apart from it, because guests can get the summary', async () => {
  const [question, talk] = await leaveOpen();
  model.replies = [say('R1 waits for a yes.')];
  await compact();
  const copy = await fork(talk);
  await allow(question);
  // The copy gets a card of its own, which is still open when the copy is summarised. Its refusal
  // is thus news that comes after the summary.
  const [other] = await leaveOpen(copy);
  model.replies = [say('R1 is noted.')];
  await compact(copy);
  await decide(other, { behavior: 'deny' }, copy);
  expect(lastMessages()).toMatch(/R1 is noted\..*The user said no\./);
  const { settings } = requireThread(workspaceOf(tolva.engine, 'local'), copy);
  // Equality matters here: if the refusal were appended to the stored summary, the request above
  // would still match, but this line would fail.
  expect(settings.contextSummary).toBe('R1 is noted.');
  const { body } = await tolva.call('GET', '/api/bots');
  expect(JSON.stringify(body)).not.toMatch(/R1 is noted|The user said no/);
});

test('a fork in the middle of an answer, or of an edited question, knows what was done besides', async () => {
  await tolva.call('PATCH', `/api/bots/${bot.id}`, { approvalMode: 'full' });
  // The text before the call is a message of its own. A fork at that message has the start of the
  // answer, but neither the call nor its result.
  model.replies = [{ text: 'I note it.', ...add('R1') }, say('Noted.'), say('It was done.')];
  await ask('Note R1');
  const copy = await fork(await findAsked('I note it.'));
  // The model makes the same call again in the copy. The last line of the test finds a single R1,
  // so this second call must not reach the service.
  model.replies = [add('R1'), say('It was done.')];
  await ask('Go on', copy);
  expect(lastMessages()).toMatch(/another version.*<output>\\+nmcp__notes__add_note.*R1.*Go on/);

  // The edit puts the note into the other version of the question. A fork of the new version has
  // to be told of it before the message `Hello`.
  model.replies = [say('Hello.')];
  await edit('Note R1', 'Hello');
  await ask('Is R1 noted?', await fork(await findAsked('Hello.')));
  expect(lastMessages()).toMatch(/<output>\\+nmcp__notes__add_note.*R1.*Hello/);
  expect(service.notes).toEqual(['R1']);
});

const listRoutines = async () =>
  (await tolva.call<{ routines: object[] }>('GET', '/api/routines')).body.routines;
const plan: Reply = {
  calls: [toolCall('trigger', { name: 'Tea', prompt: 'Make tea.', schedule: '0 8 * * 1' })],
};
/**
 * Adds up both kinds of result, so one test body can count a note or a routine without knowing
 * which it made.
 */
const countDone = async () => service.notes.length + (await listRoutines()).length;

/**
 * Returns the raw response without waiting for the bot, so a test can check the outcome or status,
 * or answer two cards at once.
 */
const respond = (threadId: string, requestId: string | undefined) =>
  tolva.call('POST', `/api/threads/${threadId}/respond`, { requestId, behavior: 'allow' });
/**
 * Finds the card by its message, which stays the same when the card asks again, while the request
 * id changes.
 */
const readCard = async ({ id }: MessageRecord, threadId = bot.threadId) =>
  (await tolva.messages(threadId)).find((one) => one.id === id) as MessageRecord;

// Columns are the name, the approval mode for the second request, the call, and the place that the
// card must name. In mode `full` the second request runs at once, which is why its card is
// optional below.
test.each([
  ['a call in a copy', 'ask', add('R1'), 'the chat “Forked conversation”'],
  ['a reminder in a copy', 'ask', plan, 'the chat “Forked conversation”'],
  ['a reminder in a copy, without a question', 'full', plan, 'the chat “Forked conversation”'],
  ['a call after a second question', 'ask', add('R1'), 'this chat'],
])(
  'a yes on an old card asks again if the same was done since: %s',
  async (_, approvalMode, call, place) => {
    model.replies = [call, say('Sunny.'), call, say('Done.')];
    const question = await ask('Do it');
    const talk = await ask('What is the weather?');
    const where = place === 'this chat' ? bot.threadId : await fork(talk);
    await tolva.call('PATCH', `/api/bots/${bot.id}`, { approvalMode });
    const asked = await ask('Yes, do it', where);
    if (asked.card) await allow(asked, {}, where);
    expect(await countDone()).toBe(1);

    const old = question.card?.requestId;
    const publish = vi.spyOn(tolva.engine.events, 'publish');
    const { body } = await respond(bot.threadId, old);
    // The yes is not carried out but turns into a new question, since the same was done after the
    // card was opened.
    expect(body.outcome).toBe('asked_again');
    expect(publish).toHaveBeenCalledWith('local', { kind: 'inbox' });
    publish.mockRestore();
    const again = await readCard(question);
    // `toMatch` searches for a string as it is, so the question mark needs no escaping. The former
    // subtitle must stay below the new sentence.
    expect(again.card?.subtitle).toMatch(`in ${place}. Once more?\n\n${question.card?.subtitle}`);
    expect(again.card?.answered).toBeUndefined();
    // A second press, or a device that still shows the old text.
    expect((await respond(bot.threadId, old)).status).toBe(404);
    expect(await countDone()).toBe(1);

    model.replies = [say('Once more.')];
    // The renewed card has told the user of the earlier deed, so this yes acts and the count goes
    // from 1 to 2.
    expect((await allow(again)).text).toBe('Once more.');
    expect(await countDone()).toBe(2);
  },
);

test('of two yeses at the same moment, only one acts, and the other can follow if that fails', async () => {
  model.replies = [add('R1'), say('Sunny.'), add('R1')];
  const question = await ask('Note R1');
  const copy = await fork(await ask('What is the weather?'));
  const again = await ask('Note R1 here', copy);
  const outcomes = () =>
    Promise.all([
      respond(bot.threadId, question.card?.requestId),
      respond(copy, again.card?.requestId),
    ]);
  const isOff = { enabled: false };
  // With the server off, the call that gets through is bound to fail, which leaves room for the
  // other yes later.
  await tolva.call('PATCH', '/api/mcp/servers/notes', isOff);
  const first = (await outcomes()).map(({ body }) => body.outcome);
  // Either card may win the race, so the outcomes are sorted here and the loser is picked by its
  // position below.
  expect(first.toSorted()).toEqual(['allowed', 'asked_again']);
  await Promise.all([answerIdle(), answerIdle(copy)]);
  expect(service.notes).toEqual([]);

  await tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: true });
  const [open, threadId] = first[0] === 'allowed' ? [again, copy] : [question, bot.threadId];
  // The losing card is read again for its new request id. Its yes acts because the winner's call
  // failed, so exactly one note is kept.
  await allow(await readCard(open, threadId), {}, threadId);
  expect(service.notes).toEqual(['R1']);
});

test('a call that needs no yes counts from its start, so a yes on an old card does not repeat it', async () => {
  const [question, talk] = await leaveOpen();
  const copy = await fork(talk);
  const { allowKey } = question.card ?? {};
  await tolva.call('POST', `/api/bots/${bot.id}/always-allow`, { allowKey });
  let finish = () => {};
  // Holds the service back until `finish` is called, so the call in the copy has begun but has no
  // result when the old card is answered.
  service.notes.isSlow = new Promise<void>((resolve) => {
    finish = resolve;
  });
  model.replies = [add('R1'), say('Noted.')];
  await tolva.send('Note it here', { threadId: copy });
  const isRunning = () =>
    tolva.engine.db.first('SELECT 1 FROM turns WHERE threadId = ? AND call IS NOT NULL', copy);
  // Waits until the turn has recorded its call. An answer before that moment would find nothing
  // begun, and the test would depend on timing.
  await expect.poll(isRunning).toBeTruthy();
  const { body } = await respond(bot.threadId, question.card?.requestId);
  finish();
  expect(body.outcome).toBe('asked_again');
  // The deed has merely begun, so `describeRepeat` says "may already have been done" instead of
  // "was already done".
  expect((await readCard(question)).card?.subtitle).toMatch(/^This may already have been done on /);
  await answerIdle(copy);
  // The spread copies the notes alone and leaves out `isSlow`, which sits on the same array.
  expect([...service.notes]).toEqual(['R1']);

  // The card has told of this call, so another yes means it.
  model.replies = [say('Once more.')];
  await allow(await readCard(question));
  expect([...service.notes]).toEqual(['R1', 'R1']);
});

test('a yes on an old card counts if the same has failed in the copy', async () => {
  const [question, talk] = await leaveOpen();
  const copy = await fork(talk);
  model.replies = [add('R1'), say('It failed.')];
  const again = await ask('Note it here', copy);
  // The server is off just for the copy's call. It is on again before the old card is answered, so
  // a missing note could not be blamed on the server.
  await tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: false });
  await allow(again, {}, copy);
  await tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: true });
  await allow(question);
  expect(service.notes).toEqual(['R1']);
});

test('a yes on an old card counts if the user has undone the same in the copy', async () => {
  model.replies = [plan, say('Sunny.')];
  const question = await ask('Plan tea');
  const copy = await fork(await ask('What is the weather?'));
  await tolva.call('PATCH', `/api/bots/${bot.id}`, { approvalMode: 'full' });
  model.replies = [plan, say('Planned.')];
  await ask('Plan it here', copy);
  // The latest card in the copy carries the request id by which the routine can be undone.
  const { requestId } = (await tolva.messages(copy)).findLast(({ card }) => card)?.card ?? {};
  await tolva.call('POST', `/api/threads/${copy}/undo`, { requestId });
  expect(await listRoutines()).toEqual([]);
  // The id of the first card still works and the routine is made at once. Had the undone deed
  // counted, the card would have asked again and the list would be empty.
  await allow(question);
  expect(await listRoutines()).toHaveLength(1);
});

test('the original learns what a copy has done, and after many copies everything is told once', async () => {
  const [, talk] = await leaveOpen();
  let [copy, last] = [bot.threadId, talk];
  for (const text of ['One', 'Two', 'Three', 'Four']) {
    // Each fork starts from the last answer of the one before, so after four rounds `copy` is a
    // copy of a copy, four levels from the original.
    copy = await fork(last, copy);
    model.replies = [say(`${text}.`)];
    last = await ask(text, copy);
  }
  model.replies = [add('R2'), say('Noted.')];
  await allow(await ask('Note R2', copy), {}, copy);
  const furthest = await fork(await findAsked('Noted.', copy), copy);
  for (const threadId of [bot.threadId, copy, furthest]) {
    await ask('Is R2 noted?', threadId);
    await ask('Are you sure?', threadId);
    // R1 is never allowed, so R2 is the first note and its result reads "Note 1 is kept." One
    // occurrence is right in all three chats, whether as news or as their own history, also after
    // a second question.
    expect(lastMessages().split('Note 1 is kept.')).toHaveLength(2);
  }
  const stored = JSON.stringify(await tolva.messages(furthest));
  expect(stored).not.toMatch(/"(told|heardBy|copyOf)"/);
});

test('after a decision about the newest message, news waits for the next message of the user', async () => {
  model.replies = [add('R1'), add('R2'), say('Noted.'), say('Noted too.')];
  const question = await ask('Note R1');
  // The copy starts at the first message, before R1 was asked for. R2 is decided there first and
  // becomes note 1, so R1 becomes note 2.
  const copy = await fork((await tolva.messages())[0] as MessageRecord);
  await allow(await ask('Note R2', copy), {}, copy);
  await allow(question);
  // The request that continues the decided call must end with its plain tool result. News of R2 is
  // not squeezed in there but comes with `And now?`.
  expect(lastRequest().at(-1)).toMatchObject({ role: 'tool', content: 'Note 2 is kept.' });
  expect(lastMessages()).not.toContain('R2');
  await ask('And now?');
  expect(lastMessages()).toMatch(/Noted too\..*R2.*Note 1 is kept\..*And now/);
});

test('of much news the last 20 are told, with the number of the others, and long results are cut', async () => {
  await tolva.call('PATCH', `/api/bots/${bot.id}`, { approvalMode: 'full' });
  // The dot ends each name, so `N1.` is not found within `N10.` when the names are counted.
  const names = Array.from({ length: 23 }, (_, index) => `N${index}.`);
  model.replies = [add(...names), say('Noted.')];
  await ask('Note all');
  // Gives the last note a result of 5000 letters plus the 9 characters of `</output>`. Cut after
  // 1000, that leaves 5009 - 1000 = 4009 characters to report.
  tolva.engine.db.exec(`UPDATE messages SET record = json_set(record, '$.tool.output',
    printf('%.*c</output>', 5000, 'x')) WHERE record ->> '$.call.input.text' = 'N22.'`);
  await edit('Note all', 'Hello');
  const news = String(lastRequest().at(-1)?.content);
  expect(news).toMatch(/ 3 earlier ones are not listed\./);
  // Of 23 notes the last 20 are listed, N3 to N22, so the 3 left out are N0 to N2.
  expect(news.match(/N\d+\./g)).toEqual(names.slice(3));
  expect(news).toMatch(/x{1000}\n\[… 4009 more characters/);

  // A model with a small context window reads the latest ones only.
  tolva.engine.db.exec(`UPDATE messages SET record = json_set(record, '$.tool.output',
    hex(randomblob(1000))) WHERE record -> '$.tool' IS NOT NULL`);
  await tolva.connectModel(model, 'small');
  model.rules = { window: 8000 };
  await edit('Hello', 'Hello again');
  expect(model.faults).toEqual([]);
  expect(lastMessages()).toMatch(/N22\..*Hello again/);
});

test('what was decided in one version of a message is news in the other, and nothing sent changes', async () => {
  const [question] = await leaveOpen();
  const sent = lastRequest();
  model.replies = [say('Rainy.')];
  // Makes a second version of the weather question. The card lies before the point where they
  // part, so both versions share it, but its results belong to the version that is active now.
  await edit('What is the weather?', 'And tomorrow?');
  model.replies = [add('R2'), say('Both are noted.')];
  const other = await allow(question, { always: true });
  expect(other.text).toBe('Both are noted.');

  await switchTo('What is the weather?');
  model.replies = [say('Yes.')];
  await ask('Is R1 noted?');
  const first = lastRequest();
  // The new request must begin with exactly what was sent before. News is added behind it, never
  // inserted near the card it is about.
  expect(first.slice(0, sent.length)).toEqual(sent);
  expect(JSON.stringify(first.slice(sent.length))).toMatch(
    /Sunny.*R1.*Note 1 is kept\..*R2.*Note 2 is kept\..*Is R1 noted/,
  );

  // Both versions continue as they were sent, and the same call asks again.
  await switchTo('And tomorrow?');
  await ask('Thanks');
  expect(lastMessages()).toMatch(/Rainy.*Note 1 is kept\..*Note 2 is kept\..*Thanks/);
  await switchTo('What is the weather?');
  model.replies = [say('You are welcome.')];
  await ask('Thank you');
  expect(lastRequest().slice(0, first.length)).toEqual(first);
  expect(service.notes).toEqual(['R1', 'R2']);
});

test('what is always allowed is done again when it is asked for again, but not by an old answer', async () => {
  model.replies = [add('R1'), say('Noted.'), say('Hello.'), add('R2'), say('Noted.')];
  const question = await ask('Note R1');
  const { allowKey } = question.card ?? {};
  await tolva.call('POST', `/api/bots/${bot.id}/always-allow`, { allowKey });
  await allow(question);
  const hello = await ask('Hello');
  const copy = await fork(await findAsked('Hello'));
  await ask('Note R2');

  // An answer in the copy is written anew, and one chat asks for what the other has done.
  model.replies = [add('R2')];
  // The copied question counts from when it was first asked, and R2 was noted after that.
  // `findEarlierCall` therefore finds the deed, and a card opens although the call is always
  // allowed.
  const again = await edit('Hello', 'Hello', copy);
  expect(again.card?.subtitle).toMatch(/already done on .* in the main chat\. Once more\?/);
  model.replies = [add('R2'), say('Noted.')];
  // This question is new, neither a copy nor an edit, so the earlier R2 does not count against it
  // and the note is made again without a card.
  await ask('Note R2 once more', await fork(hello));
  expect(service.notes).toEqual(['R1', 'R2', 'R2']);
});

test('a row is inserted once, also if its answer is written anew in a copy', async () => {
  const run = (sql: string): Reply => ({ calls: [toolCall('data_sql', { sql })] });
  const insert = run("INSERT INTO teas VALUES ('Assam')");
  model.replies = [run('CREATE TABLE teas (name)'), insert, say('Done.')];
  const copy = await fork(await ask('Keep Assam'));
  model.replies = [insert, say('It is there.')];
  // The model sends the same insert again and goes on to its final text without a card, yet the
  // table below still has one row.
  expect((await edit('Keep Assam', 'Keep Assam', copy)).text).toBe('It is there.');
  const { body } = await tolva.call('GET', `/api/bots/${bot.id}/data`);
  expect(body).toMatchObject({ tables: [{ name: 'teas', rows: 1 }] });
});

test.each([
  ['a note', add('R1')],
  ['a reminder', plan],
])(
  'of two answers that are written anew at the same moment, only one makes %s',
  async (_, call) => {
    await tolva.call('PATCH', `/api/bots/${bot.id}`, { approvalMode: 'full' });
    model.replies = [say('Hm.')];
    const copy = await fork(await ask('Do it'));
    const count = model.requests.length;
    let write = () => {};
    const after = new Promise<void>((resolve) => {
      write = resolve;
    });
    model.replies = [{ ...call, after }, { ...call, after }, say('Done.'), say('Done.')];
    const answers = [edit('Do it', 'Do it'), edit('Do it', 'Do it', copy)];
    // Both requests are out before either reply is released, so neither answer can know of the
    // other's call when it is written.
    await expect.poll(() => model.requests.length).toBe(count + 2);
    write();
    await Promise.all(answers);
    expect(await countDone()).toBe(1);
  },
);

test('two old cards that are answered while the bot writes get one answer', async () => {
  model.replies = [add('R1'), add('R2'), say('Sunny.')];
  const questions = [await ask('Note R1'), await ask('Note R2')];
  await ask('What is the weather?');
  let finish = () => {};
  const after = new Promise<void>((resolve) => {
    finish = resolve;
  });
  // The first reply is held while both cards are refused. The empty third reply would be the last
  // answer if the second refusal got a turn of its own.
  model.replies = [{ text: 'Rainy.', after }, say('I leave both.'), say('')];
  const count = model.requests.length;
  await tolva.send('And tomorrow?', { threadId: bot.threadId });
  for (const { card } of questions) {
    const body = { requestId: card?.requestId, behavior: 'deny' };
    await tolva.call('POST', `/api/threads/${bot.threadId}/respond`, body);
  }
  finish();
  expect((await answerIdle()).text).toBe('I leave both.');
  expect(lastMessages()).toMatch(/R1.*said no.*R2.*said no/);
  // One request is for `And tomorrow?` and one for both refusals together.
  expect(model.requests.length - count).toBe(2);
});

test('a chat of an altered backup, in which a question continues in its own turn, can be forked', async () => {
  const [question, talk] = await leaveOpen();
  const { db } = tolva.engine;
  await allow(question);
  // Gives the question the id of the turn that continued it after the yes. `?1` stands in both
  // places, so the message id is passed once.
  const sql = `UPDATE messages SET turnId = (
    SELECT turns.id FROM turns JOIN requests ON requests.id = requestId WHERE messageId = ?1
  ) WHERE id = ?1`;
  expect(db.run(sql, question.id)).toBe(1);
  expect(await fork(talk)).toBeTruthy();
});

test('a request to a model does not read the old messages of a long chat', async () => {
  model.replies = [add('R1'), say('Noted.')];
  await allow(await ask('Note R1'));
  await tolva.ask('Hello');
  const w = workspaceOf(tolva.engine, 'local');
  const from = (await tolva.messages()).at(-1)?.id;
  const query = vi.spyOn(w.db, 'all');
  listThreadFiles(w, bot.threadId, from);
  hasStoredResult({ w, threadId: bot.threadId });
  // `filter` has built its list before `flatMap` runs, so the explaining queries, which pass
  // through the same spy, are not examined themselves.
  const plans = query.mock.calls
    .filter(([sql]) => /record\b/.test(sql))
    .flatMap(([sql, ...values]) =>
      w.db.all<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql}`, ...values),
    );
  const indexes = plans.flatMap(
    ({ detail }) => /messages USING INDEX (\w+)/.exec(detail)?.[1] ?? [],
  );
  expect(indexes).toEqual(expect.arrayContaining(['messagesWithFiles', 'messagesWithParts']));
  expect(indexes).not.toContain('messagesOfThread');

  // Nor does it list them.
  const oldest = (await tolva.messages())[0]?.id ?? '';
  model.replies = [say('They said hello.')];
  await compact();
  // Forgets the queries made so far but keeps the spy, so just those of the next turn are judged.
  query.mockClear();
  await tolva.send('And now?');
  await tolva.engine.turns.get(bot.threadId)?.done;
  // Calls and results share their positions, so a result that contains the oldest message leads
  // back to its query. Such a query is accepted if it ends in a limit.
  const read = query.mock.calls.flatMap(([sql], index) =>
    JSON.stringify(query.mock.results[index]?.value).includes(oldest) ? [sql] : [],
  );
  expect(read.filter((sql) => !/LIMIT \?$/.test(sql))).toEqual([]);
});
