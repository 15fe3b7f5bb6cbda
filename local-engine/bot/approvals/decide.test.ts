/*
 * Drives approvals from outside: a chat message makes the bot ask, the answer goes to the HTTP
 * API, and the effect is read back from routines, messages, the vault or the list of permissions.
 * The hooks give each test its own engine and main bot in `tolva` and `bot`, which the helpers
 * share. An answer only queues the bot's next turn, so tests that look at its reply call
 * `waitUntilIdle` first and then read the last message. The routines serve as proof of whether an
 * action really ran.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';

/**
 * Not a constant, because a restart yields a new engine. The helpers and the cleanup read the
 * variable when they run, so they reach whichever engine is current.
 */
let tolva: TestEngine;
let bot: { id: string; threadId: string };
beforeEach(async () => {
  tolva = await TestEngine.start();
  bot = await tolva.mainBot();
});
afterEach(() => tolva.remove());

const routines = async () =>
  (await tolva.call<{ routines: unknown[] }>('GET', '/api/routines')).body.routines;
/**
 * With `always: true` in `more`, the approval also covers later actions of the same kind, but only
 * in this thread.
 */
const respond = (message: MessageRecord, behavior: string, more = {}) =>
  tolva.call('POST', `/api/threads/${bot.threadId}/respond`, {
    requestId: message.card?.requestId,
    behavior,
    ...more,
  });
/**
 * The field is left out once nothing waits, so tests expect `undefined` rather than `false`.
 */
const isWaiting = async () => {
  const path = `/api/bots/${bot.id}/threads/${bot.threadId}`;
  return (await tolva.call<{ thread: { waiting?: boolean } }>('GET', path)).body.thread.waiting;
};

test('an action runs only after approval, and only once', async () => {
  const card = await tolva.ask('ask');
  expect(await routines()).toHaveLength(0);
  expect(await isWaiting()).toBe(true);
  // The open request has to survive a restart, and starting up must not run the action that still
  // waits for an answer.
  tolva = await tolva.restart();
  expect(await routines()).toHaveLength(0);

  expect((await respond(card, 'allow')).body.outcome).toBe('allowed');
  // The first answer has closed the request, so a repeated one is refused. The array in the next
  // check must match in length too, which rules out a second routine.
  expect((await respond(card, 'allow')).status).toBe(409);
  expect(await routines()).toMatchObject([{ name: 'Morning summary', enabled: true }]);
  expect(await isWaiting()).toBeUndefined();
  const after = await tolva.waitUntilIdle();
  // The card stores the label `Allow`, not the `allow` that was sent as behavior.
  expect(after.find(({ id }) => id === card.id)?.card?.answered).toBe('Allow');
  expect(after.at(-1)?.text).toContain('Done');
});

test('editing a later message withdraws only what the bot asked after it', async () => {
  const card = await tolva.ask('ask');
  await tolva.ask('code');
  // Read before the next `ask`, because that adds a newer user message, which `findLast` would
  // return instead.
  const question = (await tolva.messages()).findLast(({ role }) => role === 'user');
  const later = await tolva.ask('ask');
  const edit = { text: 'table', threadId: bot.threadId, sendId: 'edit' };
  await tolva.call('POST', `/api/bots/${bot.id}/messages/${question?.id}/edit`, edit);
  await tolva.waitUntilIdle();
  // The edited message lies between the two cards. The later request is closed with 409, while the
  // earlier one can still be approved.
  expect((await respond(later, 'allow')).status).toBe(409);
  expect((await respond(card, 'allow')).body.outcome).toBe('allowed');
});

test('an answer other than "Allow" never approves an action', async () => {
  const card = await tolva.ask('ask');
  const patch = (answered: string) =>
    tolva.call('PATCH', `/api/bots/${bot.id}/cards/${card.card?.requestId}`, {
      threadId: bot.threadId,
      answered,
    });
  // Even `allowed?`, which merely resembles the right label, gets 400. The refusals leave the card
  // open, since `Allow` is accepted afterwards.
  for (const answer of ['no', 'Later', 'allowed?']) expect((await patch(answer)).status).toBe(400);
  expect(await routines()).toHaveLength(0);
  expect((await patch('Allow')).status).toBe(200);
  expect(await routines()).toHaveLength(1);
});

test('the card of a new routine shows its task and its next runs', async () => {
  const card = await tolva.ask('Every morning at 8 give me a table');
  expect(card.card).toMatchObject({
    title: 'Give me a table',
    subtitle: expect.stringMatching(/Runs: .* 08:00 AM · .* 08:00 AM/),
  });
  await respond(card, 'allow');
  // The year is optional in the pattern, so the check holds whether or not the date is printed
  // with one.
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toMatch(
    /runs for the first time on \w+, \w+ \d+(, \d{4})?, 08:00 AM/,
  );
  const schedule = { type: 'daily', time: '08:00' };
  expect(await routines()).toMatchObject([{ prompt: 'Give me a table', schedule, enabled: true }]);

  // Deleting asks for approval as well: the inner `ask` returns the card that is then allowed.
  await respond(await tolva.ask('Delete the routine Give me a table'), 'allow');
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe("Done. I've removed it.");
  expect(await routines()).toEqual([]);
});

test('a chat message reschedules a routine after approval, and Undo restores the old time', async () => {
  await respond(await tolva.ask('Every morning at 8 give me a table'), 'allow');
  await tolva.waitUntilIdle();
  const card = await tolva.ask('Move it to 10');
  expect(card.card).toMatchObject({
    title: 'Change “Give me a table”',
    subtitle: expect.stringMatching(/Runs: .* 10:00 AM · .* 10:00 AM/),
  });
  const times = async () =>
    (await routines()).map((routine) => (routine as { schedule: { time: string } }).schedule.time);
  // The card already shows 10:00, but the routine keeps 08:00 until somebody answers.
  expect(await times()).toEqual(['08:00']);
  // The permission for this chat matters further down: it lets the move to 11:30 happen without
  // another answer.
  await respond(card, 'allow', { always: true });
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toMatch(
    /runs next on \w+, \w+ \d+(, \d{4})?, 10:00 AM/,
  );
  expect(await times()).toEqual(['10:00']);

  const done = await tolva.ask('Move the table to 11:30');
  expect(await times()).toEqual(['11:30']);
  // The message of an action that ran at once still has a request id, and Undo uses it to find the
  // change.
  await tolva.call('POST', `/api/threads/${bot.threadId}/undo`, {
    requestId: done.card?.requestId,
  });
  // Undo takes back one change only: from 11:30 to 10:00, not to the original 08:00.
  expect(await times()).toEqual(['10:00']);
  // No routine matches the sofa, so there is nothing to approve and the reply has no card.
  expect((await tolva.ask('Move the sofa to 9')).card).toBeUndefined();
});

test('rescheduling a paused routine turns it on again, and Undo pauses it', async () => {
  await respond(await tolva.ask('Every morning at 8 give me a table'), 'allow');
  await tolva.waitUntilIdle();
  const [routine] = (await routines()) as { id: string }[];
  // A function, because the approved change switches the routine on and the second half needs it
  // paused again.
  const pause = () => tolva.call('PATCH', `/api/routines/${routine?.id}`, { enabled: false });
  await pause();
  const card = await tolva.ask('Move it to 10');
  // Comparing the split lines as a whole fixes their number and order: new runs, old time, then
  // the note about the pause.
  expect(card.card?.subtitle?.split('\n')).toEqual([
    expect.stringMatching(/^Runs: .* 10:00 AM/),
    expect.stringMatching(/^Until now: \w+, \w+ \d+(, \d{4})?, 08:00 AM …$/),
    'It was paused until now.',
  ]);
  // Asking has not switched the routine on: it is still paused and has no next run.
  expect(await routines()).toMatchObject([{ enabled: false, nextRunAt: null }]);
  await respond(card, 'allow', { always: true });
  await tolva.waitUntilIdle();
  expect(await routines()).toMatchObject([{ enabled: true, nextRunAt: expect.any(Number) }]);

  await pause();
  const { card: done } = await tolva.ask('Move it to 11');
  expect(await routines()).toMatchObject([{ enabled: true }]);
  await tolva.call('POST', `/api/threads/${bot.threadId}/undo`, { requestId: done?.requestId });
  // Undo restores the whole earlier state, both the pause and the time of 10:00, instead of just
  // the time.
  expect(await routines()).toMatchObject([{ enabled: false, schedule: { time: '10:00' } }]);
});

test('the card of a routine that is created switched off says when it would run', async () => {
  // Nobody answers this card, yet the routine exists afterwards. It is created switched off, so
  // the subtitle must not promise runs without that condition.
  const { card } = await tolva.ask('undo');
  expect(card?.subtitle).toMatch(/\nOnce you switch it on, it runs: .* 09:00 AM/);
  expect(await routines()).toMatchObject([{ enabled: false }]);
});

test('denying a request changes nothing', async () => {
  const card = await tolva.ask('ask');
  // The message is kept as the reason for the denial and has to turn up in the bot's reply.
  await respond(card, 'deny', { message: 'Not now' });
  expect(await routines()).toHaveLength(0);
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toContain('Not now');
  // A denial leaves no rule behind, so the same wish is asked about again instead of being
  // applied.
  expect((await tolva.ask('ask')).card?.autoApplied).toBeUndefined();
});

test('the answers to two open requests each refer to their own request', async () => {
  // The elements are awaited one after the other, so `first` is the older card and both are open
  // at the same time.
  const [first, second] = [await tolva.ask('ask'), await tolva.ask('ask')];
  await respond(first, 'allow');
  await respond(second, 'deny');
  // Both answers are given before waiting, so the last two texts are the replies, in the order of
  // the answers. Other kinds of messages in between are filtered out.
  const [yes, no] = (await tolva.waitUntilIdle()).filter(({ kind }) => kind === 'text').slice(-2);
  expect([yes?.replyToId, no?.replyToId]).toEqual([first.id, second.id]);
  expect(yes?.text).toContain('Done');
  expect(no?.text).toContain('Nothing was changed');

  await respond(await tolva.ask('ask'), 'deny');
  // With just one request open the reply is unambiguous and carries no reference.
  expect((await tolva.waitUntilIdle()).at(-1)?.replyToId).toBeUndefined();
});

// Each row pairs a title with a way to grant permission. The functions run inside the test, after
// the hook has set `tolva` and `bot`; the last one needs no card.
test.each([
  ['allowed for the session', (card: MessageRecord) => respond(card, 'allow', { always: true })],
  [
    'always allowed',
    (card: MessageRecord) =>
      tolva.call('POST', `/api/bots/${bot.id}/always-allow`, { allowKey: card.card?.allowKey }),
  ],
  ['in automatic mode', () => tolva.call('PATCH', `/api/bots/${bot.id}`, { approvalMode: 'auto' })],
])('%s: the action happens at once and can be undone', async (_, allow) => {
  await allow(await tolva.ask('ask'));
  await tolva.waitUntilIdle();
  // Answering the card in the first row already creates a routine, so the checks below compare
  // with this count instead of a fixed number.
  const before = (await routines()).length;
  const done = await tolva.ask('ask');
  expect(done.card).toMatchObject({ autoApplied: true });
  expect(await routines()).toHaveLength(before + 1);
  const undo = { requestId: done.card?.requestId };
  const path = `/api/threads/${bot.threadId}/undo`;
  expect((await tolva.call('POST', path, undo)).status).toBe(200);
  expect(await routines()).toHaveLength(before);
  // A repeated request, for example from another window, has no further effect.
  expect((await tolva.call('POST', path, undo)).status).toBe(200);
  expect(await routines()).toHaveLength(before);
  // Undo changes the card of the action itself, which is still the last message, and replaces its
  // subtitle.
  expect((await tolva.messages()).at(-1)?.card).toMatchObject({
    undone: true,
    subtitle: 'It has been removed.',
  });
});

test('a card shows the scope of an approval in the language of its reader', async () => {
  const card = await tolva.ask('ask');
  // Fetches the same stored card with another language header, so a different wording can only
  // come from the language of the request.
  const read = async (language: string) => {
    const path = `/api/threads/${bot.threadId}/messages`;
    const headers = { 'accept-language': language };
    const answer = tolva.call<{ messages: MessageRecord[] }>('GET', path, undefined, headers);
    const { messages } = (await answer).body;
    return messages.find(({ id }) => id === card.id)?.card;
  };
  expect((await read('ru'))?.allowScope).toBe('создавать любые автоматизации');
  expect((await read('en'))?.allowScope).toBe('set up any automation');
  await respond(card, 'allow');
  // `answeredText` is the wording for the reader and is translated too, unlike the stored label in
  // `answered`.
  expect((await read('ru'))?.answeredText).toBe('Разрешить один раз');
  expect((await read('en'))?.answeredText).toBe('Allow once');
});

test('a permanent permission is shown on its card, listed and can be revoked', async () => {
  const always = `/api/bots/${bot.id}/always-allow`;
  const listAllowed = async () => (await tolva.call<{ allowed: object[] }>('GET', always)).body;
  const card = await tolva.ask('ask');
  const { allowKey, allowScope } = card.card ?? {};
  expect(allowScope).toBe('set up any automation');
  // The permission is granted while the card is open and does not answer it; the request still
  // waits for the next call.
  await tolva.call('POST', always, { allowKey, threadId: bot.threadId });
  // A plain yes does not narrow the permission granted before, so the card reports `Allow always`
  // rather than `Allow once`.
  await respond(card, 'allow');
  const answered = (await tolva.waitUntilIdle()).find(({ id }) => id === card.id);
  expect(answered?.card?.answeredText).toBe('Allow always (set up any automation)');
  // The entry applies to all chats and has no thread title, although the thread of the card was
  // sent along.
  expect(await listAllowed()).toEqual({
    allowed: [{ allowKey, threadId: '', threadTitle: null, scope: allowScope }],
  });
  expect((await tolva.ask('ask')).text).toContain('You allowed this before');

  // Without a thread, the call revokes the permission for all chats.
  await tolva.call('DELETE', always, { allowKey });
  expect(await listAllowed()).toEqual({ allowed: [] });
  const again = await tolva.ask('ask');
  expect(again.card?.autoApplied).toBeUndefined();

  // Revoking the permission for all chats does not revoke the one for a single chat.
  await respond(again, 'allow', { always: true });
  const { threadId } = bot;
  expect(await listAllowed()).toMatchObject({ allowed: [{ allowKey, threadId }] });
  await tolva.call('DELETE', always, { allowKey });
  expect((await listAllowed()).allowed).toHaveLength(1);
  await tolva.call('DELETE', always, { allowKey, threadId });
  // The answer given to `again` is still being worked on, so its turn has to end before the next
  // message tests the revoked permission.
  await tolva.waitUntilIdle();
  expect((await tolva.ask('ask')).card?.autoApplied).toBeUndefined();

  // Both permissions are gone by now, so only the mode of the bot can explain that it acts without
  // asking.
  await tolva.call('PATCH', `/api/bots/${bot.id}`, { approvalMode: 'full' });
  expect((await tolva.ask('ask')).text).toContain('allowed to act here without asking');
});

test('denying a request removes its permanent permission and refuses a new one', async () => {
  const always = `/api/bots/${bot.id}/always-allow`;
  const card = await tolva.ask('ask');
  const rule = { allowKey: card.card?.allowKey, threadId: bot.threadId };
  const listAllowed = async () =>
    (await tolva.call<{ allowed: object[] }>('GET', always)).body.allowed;
  expect((await tolva.call('POST', always, rule)).status).toBe(200);
  expect(await listAllowed()).toHaveLength(1);
  // The denial allows less than the permanent permission granted on this card, so `applyDecision`
  // takes that permission back.
  await respond(card, 'deny');
  await tolva.waitUntilIdle();
  // The same rule was accepted while the card was open. After the denial it gets 409 and must not
  // reappear in the list.
  expect((await tolva.call('POST', always, rule)).status).toBe(409);
  expect(await listAllowed()).toEqual([]);
});

test('denying a second card keeps what the first one has allowed for good', async () => {
  const always = `/api/bots/${bot.id}/always-allow`;
  const [first, second] = [await tolva.ask('ask'), await tolva.ask('ask')];
  await tolva.call('POST', always, { allowKey: first.card?.allowKey, threadId: bot.threadId });
  await respond(first, 'allow');
  await tolva.waitUntilIdle();
  // The first answer has settled the permanent permission for the other cards too, so this denial
  // concerns its own request alone. The rule stays, and just one routine exists.
  await respond(second, 'deny');
  await tolva.waitUntilIdle();
  const { allowed } = (await tolva.call<{ allowed: object[] }>('GET', always)).body;
  expect(allowed).toMatchObject([{ allowKey: first.card?.allowKey, threadId: '' }]);
  expect(await routines()).toHaveLength(1);
});

test('a question is answered on its card or by the next message', async () => {
  const card = await tolva.ask('question');
  // A question takes only the behavior `answer`. The mismatch is refused before anything is
  // stored, so the card can still be answered on the next line.
  expect((await respond(card, 'allow')).status).toBe(400);
  await respond(card, 'answer', { message: 'Saturday' });
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toContain('Saturday');
  const second = await tolva.ask('question');
  // An ordinary message right after the question counts as its answer and is stored on the card.
  expect((await tolva.ask('My birthday')).text).toContain('My birthday');
  const closed = (await tolva.messages()).find(({ id }) => id === second.id);
  expect(closed?.card?.answered).toBe('My birthday');

  // Once another message follows the question, a new text no longer answers the question.
  const third = await tolva.ask('question');
  await tolva.ask('help');
  await tolva.ask('Never mind');
  const open = (await tolva.messages()).find(({ id }) => id === third.id);
  expect(open?.card?.answered).toBeUndefined();
});

test('a form is accepted only once, and the bot answers its values', async () => {
  const form = await tolva.ask('form');
  const values = { dish: 'Soup', guests: '4' };
  // The `sendId` tells a repeated submission from a new one, and `rev` names the revision of the
  // form that the user saw.
  const send = (sendId: string, rev = 1) =>
    tolva.send('', { sendId, widgetAction: { messageId: form.id, ref: 'go', rev, values } });
  // Revision 0 does not match the form's revision 1. The refusal stores nothing, so the form can
  // still be submitted.
  expect((await send('early', 0)).status).toBe(409);
  const sent = await send('form');
  // The same `sendId` returns the first result, while a new one on the next line meets a closed
  // form and gets 409.
  expect((await send('form')).body).toEqual(sent.body);
  expect((await send('late')).status).toBe(409);
  const messages = await tolva.waitUntilIdle();
  expect(messages.find(({ id }) => id === form.id)?.widget?.settled).toMatchObject({ values });
  expect(messages.at(-1)?.text).toContain('room for 4');
});

test('a secret from a card is stored only encrypted in the vault', async () => {
  const value = 'correct horse battery staple';
  const card = await tolva.ask('secret');
  const path = `/api/bots/${bot.id}/secret-cards/${card.id}/save`;
  // Opened before the secret is saved, so that its frames include whatever is published during
  // saving.
  const stream = await tolva.stream();
  const saved = await tolva.call('POST', path, { threadId: bot.threadId, value });
  const messages = await tolva.waitUntilIdle();
  const vault = await tolva.call('GET', '/api/vault');
  expect(vault.body.secrets).toMatchObject([{ name: 'Practice key', bots: [bot.id] }]);
  // Gathers what a client gets to see: the response, the messages, the vault listing and the live
  // stream.
  const seen = JSON.stringify([saved.body, messages, vault.body, stream.frames]);
  expect(seen).not.toContain(value);
  // The write-ahead log is searched as well, because recent writes may not have reached the main
  // database file yet.
  for (const file of ['tolva.db', 'tolva.db-wal']) {
    expect(readFileSync(join(tolva.folder, file)).includes(value)).toBe(false);
  }
  const row = tolva.engine.db.first<{ sealed: string }>('SELECT sealed FROM secrets');
  // Decrypting the row proves that the secret was really stored, since the searches above would
  // also pass if it had been lost.
  expect(tolva.engine.vault.decrypt(row?.sealed ?? '')).toBe(value);
  expect((await tolva.call('POST', path, { threadId: bot.threadId, value })).status).toBe(409);
});

test('a delegated task runs in its own thread, and its result returns to the first one', async () => {
  const answer = await tolva.ask('team');
  const messages = await tolva.messages();
  const sent = messages.find((message) => message.handoff);
  const reply = messages.find((message) => message.roomRequest);
  expect(sent?.handoff?.state).toBe('done');
  // The handoff message refers to the thread in which the task ran. The last text there must equal
  // the output that came back.
  const replies = await tolva.messages(sent?.threadRef?.threadId);
  expect(reply?.tool?.output).toBe(replies.at(-1)?.text);
  expect(answer.turnTerminal).toBe(true);
  const job = await tolva.call('GET', `/api/threads/${bot.threadId}/job?since=0`);
  expect(job.body.nodes).toMatchObject([{ status: 'completed' }, { status: 'completed' }]);
});

test('a yes to a plan that a copy of the chat has already made asks whether to make it once more', async () => {
  const wish = 'Every Monday at 9 plan my week';
  // Returns the card without answering it, so that the plan can stay open in one thread while the
  // other goes ahead.
  const plan = async (threadId: string) => {
    await tolva.send(wish, { threadId });
    return (await tolva.waitUntilIdle(threadId)).at(-1)?.card;
  };
  const allow = async (threadId: string, requestId: string | undefined) => {
    const body = { requestId, behavior: 'allow' };
    await tolva.call('POST', `/api/threads/${threadId}/respond`, body);
    return (await tolva.waitUntilIdle(threadId)).at(-1);
  };
  const { id, threadId } = await tolva.mainBot();
  const asked = await plan(threadId);
  const [first] = await tolva.messages(threadId);
  const { body } = await tolva.call<{ task: { threadId: string } }>(
    'POST',
    `/api/bots/${id}/tasks/${threadId}/forks`,
    { messageId: first?.id },
  );
  const copy = body.task.threadId;
  // The copy makes and approves the plan first. The card in the original thread is still open at
  // that point.
  await allow(copy, (await plan(copy))?.requestId);
  const listRoutines = async () =>
    (await tolva.call<{ routines: { id: string }[] }>('GET', '/api/routines')).body.routines;
  // This yes decides nothing yet: `decide` returns `asked_again`, and the count stays at one until
  // the new question is allowed too.
  const again = await allow(threadId, asked?.requestId);
  expect(again?.card?.subtitle).toMatch(/^This was already done on .* Once more\?/);
  expect(await listRoutines()).toHaveLength(1);
  expect((await allow(threadId, again?.card?.requestId))?.text).toMatch(/^Done\./);
  expect(await listRoutines()).toHaveLength(2);
});

test('a yes to a reminder whose time has passed says that nothing was changed', async () => {
  const { threadId } = await tolva.mainBot();
  await tolva.send('Remind me in 1 minute to drink tea', { threadId });
  const requestId = (await tolva.waitUntilIdle(threadId)).at(-1)?.card?.requestId;
  // Moves the engine's clock by two minutes, past the one minute of the reminder, while its card
  // is still open.
  tolva.engine.clock.advance(120_000);
  await tolva.call('POST', `/api/threads/${threadId}/respond`, { requestId, behavior: 'allow' });
  expect((await tolva.waitUntilIdle(threadId)).at(-1)?.text).toBe(
    'This time has passed, so nothing was changed.',
  );
});
