/*
 * Runs whole turns of a bot against an engine and a scripted model server, both started anew for
 * each test. A test puts the coming replies in model.replies, where one reply serves one request
 * in order, then sends a message and waits for the turn to end or to stop at a card. It checks two
 * sides: the messages and routines that the engine reports, and the requests that the model
 * received. A tool call costs an extra reply, because the model is asked again with the result.
 * Replies must be in place before the step that uses them, which includes the approval of a card.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { localDateTimeOf } from '../../base/texts/timeZone';
import { workspaceOf } from '../../context';
import { type Reply, TestModel, toolCall } from '../../integrations/models/testModel';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';

/**
 * Not a constant, because a test replaces it with the engine that restart returns. The cleanup
 * then removes the current one.
 */
let tolva: TestEngine;
let model: TestModel;
let instanceId: string;
let bot: { id: string; threadId: string };

beforeEach(async () => {
  // Neither start depends on the other, so they run side by side. Connecting the model needs both.
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  model.key = 'sesame-1234';
  instanceId = await tolva.connectModel(model);
  bot = await tolva.mainBot();
});
// Returning the promise makes the test runner wait for both before the next test starts.
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

/**
 * The extra fields are spread last, so a test can add settings such as fallback models or override
 * the availability check.
 */
const choose = (modelSelection: object, more = {}) =>
  tolva.call('PATCH', `/api/bots/${bot.id}`, {
    modelSelection,
    requireAvailableModel: true,
    ...more,
  });
const respond = (message: MessageRecord | undefined, behavior: string) =>
  tolva.call('POST', `/api/threads/${bot.threadId}/respond`, {
    requestId: message?.card?.requestId,
    behavior,
  });
/**
 * The result is JSON text, so a quotation mark inside a message appears with a backslash. That is
 * why expected texts below contain \\" around names. Only the latest request is covered, which
 * also lets a test show that something is no longer sent.
 */
const lastMessages = () => JSON.stringify(model.requests.at(-1)?.messages);

test('a connected model answers, and its API key is never exposed', async () => {
  model.replies = [{ thought: 'A greeting.', text: 'Hello **there**, good to see you!' }];
  const answer = await tolva.ask('Good morning');
  expect(answer).toMatchObject({
    text: 'Hello **there**, good to see you!',
    reasoning: 'A greeting.',
    turnTerminal: true,
  });
  expect(model.keys.at(-1)).toBe('Bearer sesame-1234');
  // The bodies of all four answers are searched as one text, so the key is found wherever it is
  // nested.
  const seen = await Promise.all(
    ['/api/instances', '/api/config', '/api/vault', '/api/bots'].map((path) =>
      tolva.call('GET', path),
    ),
  );
  expect(JSON.stringify(seen)).not.toContain('sesame-1234');
  expect(lastMessages()).not.toContain('sesame-1234');

  model.replies = [{ text: 'Yes.' }];
  // The second request must carry the first answer along, which shows that the history is sent
  // again with each turn.
  await tolva.ask('Do you remember?');
  expect(lastMessages()).toContain('good to see you');
  // The prompt no longer contains the introduction of the practice bot.
  expect(lastMessages()).toContain('Your own model now answers here');
  expect(lastMessages()).not.toMatch(/practice bot|nothing leaves the machine/);
});

test('a read-only tool runs at once, and its result is sent to the model', async () => {
  // The first reply has a text and a call, so the turn goes on. The second has only a text, which
  // ends it.
  model.replies = [
    { text: 'Let me look.', calls: [{ name: 'session_search', arguments: '{"words":"figures"}' }] },
    { text: 'You asked for figures before.' },
  ];
  await tolva.ask('What did I ask for?');
  const messages = await tolva.messages();
  // The text before the call becomes a message of its own, followed by the tool's activity and
  // then the final answer. The order matters, since the user reads it as it happened.
  expect(messages.slice(-3).map(({ kind, text, tool }) => [kind, text, tool?.ok])).toEqual([
    ['text', 'Let me look.', undefined],
    ['activity', '', true],
    ['text', 'You asked for figures before.', undefined],
  ]);
  expect(model.requests.at(-1)?.messages.at(-1)).toMatchObject({ role: 'tool' });
});

test('a routine planned by a model is created once, only after approval, also after a restart', async () => {
  const routine = { name: 'Weekly plan', prompt: 'Plan my week.', schedule: '0 8 * * 1' };
  const ask = { calls: [toolCall('trigger', routine)] };
  const routines = async () =>
    (await tolva.call<{ routines: unknown[] }>('GET', '/api/routines')).body.routines;
  // One reply is enough here: the turn stops at the card, and the model is asked again only after
  // the decision.
  model.replies = [ask];
  let card = await tolva.ask('Plan every week for me');
  expect(card.card).toMatchObject({ title: 'Weekly plan', requestType: 'permission' });
  expect(await routines()).toHaveLength(0);

  model.replies = [{ text: 'All right, I leave it.' }];
  await respond(card, 'deny');
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('All right, I leave it.');
  expect(lastMessages()).toContain('The user said no.');

  // The second reply is used after the restart, since the model server keeps running while the
  // engine is replaced.
  model.replies = [ask, { text: 'It is planned.' }];
  card = await tolva.ask('Do it after all');
  tolva = await tolva.restart();
  // Two approvals are sent at the same time. One is accepted with 200 and the other gets 409, so
  // the routine is created once. The statuses are sorted because either request can win.
  const answers = await Promise.all([respond(card, 'allow'), respond(card, 'allow')]);
  expect(answers.map(({ status }) => status).toSorted()).toEqual([200, 409]);
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('It is planned.');
  expect(lastMessages()).toContain('The routine \\"Weekly plan\\" exists now.');
  // The schedule 0 8 * * 1 means minute 0, hour 8, on weekday 1, so it is reported as weekly at
  // 08:00 with weekdays [1].
  const schedule = { type: 'weekly', time: '08:00', weekdays: [1] };
  expect(await routines()).toMatchObject([{ name: 'Weekly plan', schedule }]);

  // With the name of an existing routine, the tool changes that routine.
  const change = (fields: object) => ({
    calls: [toolCall('trigger', { name: 'weekly plan', ...fields })],
  });
  model.replies = [change({ schedule: '0 10 * * 1' }), { text: 'Moved.' }];
  await respond(await tolva.ask('Move it to 10'), 'allow');
  await tolva.waitUntilIdle();
  // The call has the name in lower case and no prompt. It still finds the routine, moves 08:00 to
  // 10:00 and keeps the prompt. The array in the expectation also requires that there is exactly
  // one routine.
  const moved = { prompt: 'Plan my week.', schedule: { ...schedule, time: '10:00' } };
  expect(await routines()).toMatchObject([moved]);

  model.replies = [change({ prompt: 'Plan my month.' }), { text: 'Changed.' }];
  card = await tolva.ask('Plan the month instead');
  // When the prompt changes, the card shows the new one first, then the times, then the old
  // prompt, so the user sees what gets lost.
  expect(card.card?.subtitle).toMatch(/^Plan my month\.\nRuns: .*\nInstead of: Plan my week\.$/);

  // The fields stand for day 31 of month 2, which no year has. The call is refused without a card,
  // so the same turn goes on to the second reply.
  model.replies = [change({ schedule: '0 0 31 2 *' }), { text: 'There is no such day.' }];
  expect((await tolva.ask('On February 31')).text).toBe('There is no such day.');
  expect(lastMessages()).toContain('would never run');
});

test('a reminder for a single moment runs once, and its card names a year other than this', async () => {
  const { clock } = tolva.engine;
  tolva.awayFromMidnight();
  // Taking the next year keeps the planned date in the future on whatever day the test runs, and
  // makes it differ from the current year.
  const year = new Date(clock.now()).getFullYear() + 1;
  const plan = async (schedule: string) => {
    const input = { name: 'Dentist', prompt: 'Remind me of the dentist.', schedule };
    model.replies = [{ calls: [toolCall('trigger', input)] }, { text: 'Good.' }];
    return tolva.ask('Remind me');
  };
  // Two kinds of refusal: a day that no calendar has, and a valid moment that is over. Neither
  // leads to a card, so the turn ends with the model's second reply.
  for (const [schedule, reason] of [
    [`${year}-02-30T10:00`, 'There is no such time'],
    ['2020-02-03T10:00', 'would never run'],
  ] as const) {
    expect((await plan(schedule)).text).toBe('Good.');
    expect(lastMessages()).toContain(reason);
  }
  const asked = await plan(`${year}-02-03T10:00`);
  expect(asked.card?.subtitle).toMatch(
    new RegExp(`^Remind me of the dentist\\.\\nRuns once: \\w+, Feb 3, ${year}, 10:00 AM$`),
  );
  await respond(asked, 'allow');
  await tolva.waitUntilIdle();
  // Months count from 0 in this constructor, so 1 is February. The result is 10:00 in the local
  // time zone of the test process.
  const at = new Date(year, 1, 3, 10).getTime();
  const list = async () => (await tolva.call('GET', '/api/routines')).body.routines;
  expect(await list()).toMatchObject([{ schedule: { type: 'once', at }, nextRunAt: at }]);

  // Without the year where it is clear. A reminder that is over does not "stay".
  const day = localDateTimeOf(workspaceOf(tolva.engine, LOOPBACK_ACCOUNT), clock.now())[0];
  // The first reminder is still ahead here, so the card says that it stays. The year is optional
  // in the pattern, and the last part forbids an ellipsis, which would mean a shortened prompt.
  expect((await plan(`${day} 23:00:00`)).card?.subtitle).toMatch(
    /\nRuns once: \w+, \w+ \d+(, \d{4})?, 11:00 PM\nAlso stays: Dentist, [^…]*$/,
  );
  // The run of the routine asks the model by itself, so its reply has to be ready before the clock
  // reaches the planned time.
  model.replies = [{ text: 'Go to the dentist.' }];
  // The owner's browser is remembered for a year, which can end before.
  clock.advance((at - clock.now()) / 2);
  // This request comes halfway. The planned time is at most about 13 months away, so each half is
  // shorter than the year for which the browser is remembered.
  await tolva.call('GET', '/api/auth/session');
  await tolva.call('POST', '/__control', { do: 'advance', ms: at - clock.now() });
  const runs = async () => (await tolva.call('GET', '/api/routines')).body.runs;
  // The run goes on in the background after the clock was moved, so the result is polled instead
  // of read once.
  await expect.poll(runs).toMatchObject([{ status: 'completed', output: 'Go to the dentist.' }]);
  expect(await list()).toMatchObject([{ enabled: false }]);
  // The pattern allows no further line after the time: the first reminder has run and is disabled,
  // so it is not listed as staying.
  expect((await plan(`${year}-12-31T10:00`)).card?.subtitle).toMatch(/\nRuns once: [^\n]*$/);
});

test('a reminder that is allowed after its time changes nothing, and the card and the model say so', async () => {
  tolva.awayFromMidnight();
  const { clock } = tolva.engine;
  const list = async () => (await tolva.call('GET', '/api/routines')).body.routines;
  const plan = async (schedule: string, more = {}) => {
    const input = { name: 'Pills', prompt: 'Remind me of my pills.', schedule, ...more };
    model.replies = [{ calls: [toolCall('trigger', input)] }, { text: 'Good.' }];
    return tolva.ask('Remind me');
  };
  const inAnHour = () => new Date(clock.now() + 3600_000).toISOString();
  // The plan is for one hour ahead and the clock moves by two, so the time is over when the
  // approval arrives. The approval itself still succeeds with 200. The card is looked up by its
  // id, since the same message is updated and later messages follow it.
  const allowTooLate = async (asked: MessageRecord) => {
    clock.advance(2 * 3600_000);
    expect((await respond(asked, 'allow')).status).toBe(200);
    const { card } = (await tolva.waitUntilIdle()).find(({ id }) => id === asked.id) ?? {};
    expect(card?.subtitle).toMatch(
      /\nRuns once: .*\nThis time has passed, so nothing was changed\.$/s,
    );
    expect(lastMessages()).toContain('had passed by then, so nothing was created or changed');
  };
  await allowTooLate(await plan(inAnHour()));
  // Nothing may be created for a time that has passed, not even a disabled routine.
  expect(await list()).toEqual([]);

  await respond(await plan('0 8 * * *'), 'allow');
  await tolva.waitUntilIdle();
  const daily = await list();
  expect(daily).toMatchObject([{ name: 'Pills', schedule: { type: 'daily' }, enabled: true }]);
  // The call would replace the daily routine. As it is approved too late, the old routine must
  // stay as it was and remain enabled.
  await allowTooLate(await plan(inAnHour(), { instead: true }));
  expect(await list()).toMatchObject([{ schedule: { type: 'daily' }, enabled: true }]);
});

test('a call without a text that it needs does nothing, and the model reads what is missing', async () => {
  // Each row has a tool, an incomplete input and a part of the expected result. In the third row
  // the content is an object, which must be reported and not turned into text.
  const calls = [
    ['data_sql', {}, 'The SQL statement is missing.'],
    ['write_file', { name: 'list.txt' }, '"content" is missing'],
    ['write_file', { name: 'list.json', content: { a: 1 } }, '"content" is missing or not a text'],
    ['show_widget', { options: ['Yes', 'No'] }, '"question" is missing'],
  ] as const;
  // All four calls arrive in a single response, so one faulty call must not keep the others from
  // getting their own result.
  model.replies = [
    { calls: calls.map(([name, input]) => toolCall(name, input)) },
    { text: 'Once more.' },
  ];
  expect((await tolva.ask('Write the list')).text).toBe('Once more.');
  const results = model.requests.at(-1)?.messages.filter(({ role }) => role === 'tool');
  // The results are compared by position, so they must reach the model in the order of the calls.
  expect(results?.map(({ content }) => content)).toEqual(
    calls.map(([, , reason]) => expect.stringContaining(reason)),
  );
  // No message may have an attachment, which shows that neither write_file call produced a file.
  expect((await tolva.messages()).filter(({ attachments }) => attachments)).toEqual([]);
});

test('a new reminder with the name of another one does not replace it', async () => {
  // Plans a routine, approves it and returns the subtitle of the card as it was when the user was
  // asked. The second reply answers the request that follows the approval.
  const plan = async (input: object) => {
    model.replies = [{ calls: [toolCall('trigger', input)] }];
    model.replies.push({ text: 'Good.' });
    const asked = await tolva.ask('Remind me');
    await respond(asked, 'allow');
    await tolva.waitUntilIdle();
    return asked.card?.subtitle;
  };
  const routines = async () => {
    const path = '/api/routines';
    type Told = { id: string; name: string; schedule: { time: string } };
    const { body } = await tolva.call<{ routines: Told[] }>('GET', path);
    return body.routines;
  };
  const listed = async () => (await routines()).map(({ name, schedule }) => [name, schedule.time]);
  const pills = { name: 'Pills', prompt: 'Remind me of my pills.', schedule: '0 8 * * *' };
  expect(await plan(pills)).not.toContain('Stays');
  const evening = { ...pills, name: 'pills', schedule: '0 20 * * *' };
  // The names differ only in case, so they count as equal. The card tells that the routine at
  // 08:00 stays, and ends with an ellipsis.
  expect(await plan(evening)).toMatch(/\nAlso stays: Pills, .* 08:00 AM …$/);
  // The new routine gets the number 2 after its name, which keeps both apart. The model is told
  // the new name, so that it can refer to the right one later.
  expect(await listed()).toEqual([
    ['Pills', '08:00'],
    ['pills 2', '20:00'],
  ]);
  expect(lastMessages()).toContain('The routine \\"pills 2\\" exists now.');

  // A repeated call does not create a second routine.
  await plan(pills);
  // With "instead" the first routine is replaced: 08:00 becomes 09:00, and the list still has two
  // entries. A routine created by the repeated call above would show up here as a third.
  const other = { ...pills, prompt: 'Remind me of my drops.', schedule: '0 9 * * *' };
  expect(await plan({ ...other, instead: true })).toContain('Instead of: Remind me of my pills.');
  expect(await listed()).toEqual([
    ['Pills', '09:00'],
    ['pills 2', '20:00'],
  ]);

  const [first] = await routines();
  // A paused routine is named with other words on the card, because it stays but does not run.
  await tolva.call('PATCH', `/api/routines/${first?.id}`, { enabled: false });
  expect(await plan({ ...pills, schedule: '0 12 * * *' })).toMatch(/\nStays paused: Pills$/);
});

// Each row has a tool, a valid input and words that the model must read after the approval. The
// backslashes belong to the JSON text that is searched.
test.each([
  [
    'trigger',
    { name: 'Plan', prompt: 'Plan.', schedule: '0 8 * * 1' },
    'routine \\"Plan\\" exists',
  ],
  ['propose_team_setup', { name: 'Ada', description: 'Counts.' }, 'bot \\"Ada\\" exists now'],
  ['propose_team_memory', { kind: 'term', name: 'Tea', detail: 'Green.' }, 'all bots know it now'],
])('after the approval of %s the model learns what was created', async (name, input, words) => {
  model.replies = [{ calls: [toolCall(name, input)] }, { text: 'Good.' }];
  await respond(await tolva.ask('Do it'), 'allow');
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('Good.');
  expect(lastMessages()).toContain(words);
  expect(lastMessages()).not.toContain('Allow once');
});

test('the model learns which earlier message the user replies to', async () => {
  // The third reply is empty, so the turn for the unknown message fails without an answer. The
  // fourth answers the reply to the first message.
  model.replies = [{ text: 'Take the red boat.' }, { text: 'Or stay.' }, {}, { text: 'Gladly.' }];
  const first = await tolva.ask('How do I get there?');
  await tolva.ask('What else?');
  const send = (replyToId: string) => {
    const reply = { text: 'Why that one?', threadId: bot.threadId, sendId: replyToId, replyToId };
    return tolva.call('POST', `/api/bots/${bot.id}/messages`, reply);
  };
  // Splitting at the text gives one part more than there are occurrences. The answer itself counts
  // once in the history, and a quotation of it counts a second time.
  const countInstructions = () => lastMessages().split('Take the red boat.').length - 1;
  // No stored message has this id, so nothing can be quoted and the count stays at 1. The turn
  // must run all the same.
  await send('optimistic-1');
  await tolva.waitUntilIdle();
  expect(countInstructions()).toBe(1);
  await send(first.id);
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('Gladly.');
  expect(countInstructions()).toBe(2);
});

test('a model asks for several values in a form, and receives the answers', async () => {
  const fields = [
    { label: 'Day', kind: 'date' },
    { label: 'Meal', kind: 'choice', options: ['Soup', 'Fish'] },
  ];
  const formInput = JSON.stringify({ question: 'A few things first', fields });
  model.replies = [{ calls: [{ name: 'show_widget', arguments: formInput }] }];
  const form = await tolva.ask('Plan a dinner');
  // The date field becomes a day picker and the choice a list with its options. The empty object
  // accepts whatever the third child is, but requires that there is one.
  expect(form.widget?.root).toMatchObject({
    title: 'A few things first',
    children: [{ type: 'dayPicker' }, { type: 'choiceList', options: ['Soup', 'Fish'] }, {}],
  });

  model.replies = [{ text: 'Soup it is.' }];
  const values = { Day: '2030-03-14', Meal: 'Soup' };
  // The answers travel in this action, keyed by the labels of the fields, while the text of the
  // message stays empty. The model must still read the values.
  const widgetAction = { messageId: form.id, ref: 'answers', rev: 1, values, other: {} };
  const sent = { text: '', threadId: bot.threadId, sendId: 'form-1', widgetAction };
  expect((await tolva.call('POST', `/api/bots/${bot.id}/messages`, sent)).status).toBe(200);
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('Soup it is.');
  expect(lastMessages()).toContain('2030-03-14');

  // Editing a later message closes an open form, which is no answer to it.
  model.replies = [{ calls: [{ name: 'show_widget', arguments: formInput }] }];
  await tolva.ask('Plan a lunch');
  await tolva.ask('Wait');
  // The last message of the user is the one after the open form. Editing it leaves the form before
  // it without an answer, and the model must be told so.
  const { id } = (await tolva.messages()).findLast(({ role }) => role === 'user') ?? {};
  const edit = { text: 'Never mind', threadId: bot.threadId, sendId: 'edit' };
  await tolva.call('POST', `/api/bots/${bot.id}/messages/${id}/edit`, edit);
  await tolva.waitUntilIdle();
  expect(lastMessages()).toContain('The user has not answered this.');
});

test.each<[Reply, RegExp]>([
  [{ status: 401 }, /does not accept the key/],
  [{ status: 429, headers: { 'retry-after': '30' } }, /wait 30 seconds/],
  [{ status: 500 }, /having problems/],
  [{ status: 400, error: 'maximum context length is 8000 tokens' }, /too long/],
  [{ text: 'The first half', isCut: true }, /in the middle/],
  [{ text: 'The first page', finish: 'length' }, /longer than this model can write/],
])('explains the failure when the model answers %o', async (reply, reason) => {
  // The reply is given three times, because some of these failures make the engine repeat the
  // request.
  model.replies = [reply, reply, reply];
  const last = await tolva.ask('Anything');
  expect(last).toMatchObject({ turnSucceeded: false, text: expect.stringMatching(reason) });
  // For the two answers that break off, the part already written stays as a message of its own,
  // and the explanation follows it. The other rows have no text.
  if (reply.text) expect((await tolva.messages()).at(-2)?.text).toBe(reply.text);
});

test.each<[Reply, RegExp]>([
  [
    { calls: [{ name: 'bash', arguments: 'all of it '.repeat(1_200_000) }] },
    /sent more at once than an answer can hold/,
  ],
  [{ thought: 'all of it '.repeat(110_000), text: 'Done.' }, /kept writing without end/],
  [{ calls: Array(1100).fill({ name: 'tidy_chat' }) }, /kept writing without end/],
])('aborts a response that is larger than any answer', async (reply, reason) => {
  model.replies = [reply, { text: 'Here I am.' }];
  const failed = await tolva.ask('Anything');
  expect(failed.text).toMatch(reason);
  // The endless reasoning must not be stored with the failure. The next turn then shows that the
  // conversation can still be used.
  expect(failed.reasoning).toBeUndefined();
  expect((await tolva.ask('And now?')).text).toBe('Here I am.');
});

test('reasoning that ends without an opening tag is not part of the answer', async () => {
  model.replies = [
    { text: 'They greet me, so I greet them.</think>\n\nHello! A `</think>` ends it.' },
  ];
  // The first closing tag separates reasoning from answer, even without an opening one. The second
  // tag belongs to the text and must survive.
  expect(await tolva.ask('Good morning')).toMatchObject({
    text: 'Hello! A `</think>` ends it.',
    reasoning: 'They greet me, so I greet them.',
  });
});

test('a conversation is summarised on request, and stays complete if that fails', async () => {
  const compact = () => tolva.call('POST', `/api/threads/${bot.threadId}/compact`, {});
  // The first reply answers the question, the error hits the summary, and the last reply answers
  // the next question.
  model.replies = [{ text: 'A red one.' }, { status: 500 }, { text: 'Sure.' }];
  await tolva.ask('Which lighthouse do I like?');
  expect(await compact()).toMatchObject({ status: 409, body: { code: 'model_failed' } });
  await tolva.ask('Are you sure?');
  // After the failed summary the original answer is still sent, so nothing of the conversation was
  // dropped.
  expect(lastMessages()).toContain('A red one.');

  model.replies = [{ text: 'The user likes red lighthouses.' }, { text: 'Yes.' }];
  expect((await compact()).status).toBe(200);
  // The latest request at this point is the one for the summary, so it has to contain the
  // conversation itself.
  expect(lastMessages()).toContain('A red one.');
  await tolva.ask('Do you still know it?');
  expect(lastMessages()).toContain('The user likes red lighthouses.');
  // From now on the model reads the summary in place of the old messages, while the user still
  // finds the original in the thread.
  expect(lastMessages()).not.toContain('A red one.');
  expect((await tolva.messages()).some(({ text }) => text === 'A red one.')).toBe(true);
});

test('a backup model answers when the chosen model fails', async () => {
  await choose({ instanceId, model: 'small' }, { fallback: [{ instanceId, model: 'large' }] });
  model.replies = [{ status: 401 }, { text: 'Here I am.' }];
  // The notice stands in italics before the answer of the second model, within the same message.
  // The flag s lets the dot match line breaks.
  expect((await tolva.ask('Anybody?')).text).toMatch(/^\*.*large takes over\.\*\s+Here I am\.$/s);
  expect(model.requests.map(({ model: name }) => name)).toEqual(['small', 'large']);
});

test('sends the effort only to models that support it', async () => {
  model.models = [{ id: 'small' }, { id: 'gpt-oss:20b' }];
  await tolva.call('POST', `/api/instances/${instanceId}/refresh-models`, {});
  const efforts = () => model.requests.map((asked) => asked.reasoning_effort);
  await choose({ instanceId, model: 'gpt-oss:20b', effort: 'high' });
  model.replies = [{ text: 'One.' }, { status: 400, error: 'Unknown: reasoning_effort' }];
  await tolva.ask('First');
  await tolva.ask('Second');
  // The second question takes two requests: the first is rejected because of the effort, the next
  // one is sent without it.
  expect(efforts()).toEqual(['high', 'high', undefined]);
  // The effort is selected again, but this model does not support it, so it must be left out from
  // the start.
  await choose({ instanceId, model: 'small', effort: 'high' });
  await tolva.ask('Third');
  expect(efforts().at(-1)).toBeUndefined();
});

test('reports wrong tool calls to the model, and stops it after several responses of nothing else', async () => {
  const callWithText = (text: string, name = 'session_search') => ({
    calls: [{ name, arguments: text }],
  });
  model.replies = [
    callWithText('[1]'),
    callWithText('{}', 'no_such_tool'),
    { text: 'Sorry. Hello!' },
  ];
  expect((await tolva.ask('Hi')).text).toBe('Sorry. Hello!');
  expect(lastMessages()).toContain('There is no tool');

  // Five wrong calls in one response count as one faulty response. With the two after it there are
  // three in a row, then two valid calls set the count back to 0, and two more faulty ones stay
  // below the limit of 4.
  const wrong = callWithText('{}', 'no_such_tool');
  const wrongCalls = { calls: Array.from({ length: 5 }, () => wrong.calls).flat() };
  const steps = ['tea', 'milk'].map((words) => callWithText(JSON.stringify({ words })));
  model.replies = [wrongCalls, wrong, wrong, ...steps, wrong, wrong, { text: 'Found it.' }];
  expect((await tolva.ask('Look it up')).text).toBe('Found it.');

  // The arguments end in the middle of the JSON. The fourth such response ends the turn, so nine
  // replies are more than it can use.
  model.replies = Array.from({ length: 9 }, () => callWithText('{"words":'));
  expect((await tolva.ask('Again')).text).toMatch(/can't handle its tools/);
});

test('a model that repeats the same tool call is warned, then stopped', async () => {
  const again = { calls: [{ name: 'session_search', arguments: '{"words":"tea"}' }] };
  // Far more replies than needed, so that the guard ends the turn and not a lack of replies. Fewer
  // than 10 requests may be made, and the last one must already contain the warning.
  model.replies = Array.from({ length: 20 }, () => again);
  expect((await tolva.ask('Hi')).text).toMatch(/kept repeating/);
  expect(lastMessages()).toContain('Do something else');
  expect(model.requests.length).toBeLessThan(10);
});

test('an empty answer counts as a failure, also after a tool call', async () => {
  const listCall = { text: 'Let me look.', calls: [{ name: 'list_bots', arguments: '{}' }] };
  // The first turn uses one reply: white space is no answer, and no call came before it. The
  // second uses three: a call, an empty response that leads to a reminder, and another empty one
  // that ends it.
  model.replies = [{ text: ' \n' }, listCall, {}, {}];
  // The loop only serves to run the same check twice, once for each character.
  for (const _ of 'ab') {
    const last = await tolva.ask('Hi');
    expect(last).toMatchObject({ turnSucceeded: false, text: expect.stringMatching(/no answer/) });
  }
  expect(lastMessages()).toContain('You have written nothing since your last step');
});

test('a model that says nothing after a refusal is asked for its answer', async () => {
  const routine = { name: 'Weekly plan', prompt: 'Plan my week.', schedule: '0 8 * * 1' };
  // After the refusal the model says nothing. Its last step was a call, so it gets one reminder,
  // and the third reply becomes the answer.
  model.replies = [{ calls: [toolCall('trigger', routine)] }, {}, { text: 'As you like.' }];
  await respond(await tolva.ask('Plan each week'), 'deny');
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('As you like.');
});

test('the model sees its stopped answer when it is asked to continue', async () => {
  let release = () => {};
  // The function given to a promise runs at once, so release is replaced before the reply that
  // waits for it is set up.
  const after = new Promise<void>((resolve) => {
    release = resolve;
  });
  model.replies = [
    { text: 'One, two, three', calls: [{ name: 'session_search', arguments: '{"words":"x"}' }] },
    { after },
  ];
  const stream = await tolva.stream();
  await tolva.send('Count');
  // Waiting for a completed item makes sure that there is something to continue before the turn is
  // interrupted. The second reply is held back meanwhile, so the turn cannot end by itself.
  await stream.next((frame) => frame.event?.type === 'item.completed');
  await tolva.call('POST', `/api/bots/${bot.id}/interrupt`, { threadId: bot.threadId });
  release();
  stream.close();
  model.replies = [{ text: 'four' }];
  await tolva.waitUntilIdle();
  expect((await tolva.ask('continue')).text).toBe('four');
  expect(lastMessages()).toContain('One, two, three');
});

test('the model learns which stopped answer to continue if other messages followed', async () => {
  // Starts an answer and interrupts it once a piece of its text has arrived. Interrupting earlier
  // could leave nothing to continue.
  const stopAt = async (text: string) => {
    model.replies = [{ text, isSilent: true }];
    const stream = await tolva.stream();
    await tolva.send('Count');
    await stream.next((frame) => frame.event?.streamKind === 'assistant_text');
    await tolva.call('POST', `/api/bots/${bot.id}/interrupt`, { threadId: bot.threadId });
    stream.close();
  };
  await stopAt('Red, green');
  await stopAt('One, two, three');
  const continueText = 'Please continue from where you stopped.';
  model.replies = [{ text: 'four' }, { text: 'It is five.' }, { text: 'five' }];
  await tolva.ask(continueText);
  // The stopped answer is the latest one here, so no explanation is needed.
  expect(lastMessages()).not.toContain('The user means');
  await tolva.ask('What comes next?');
  await tolva.ask(continueText);
  // Another question and answer came in between, so the model is told which text is meant. It is
  // the one stopped last, not the one about colours.
  expect(lastMessages()).toContain('that was stopped and that ended with: One, two, three]');
});

test('a conversation that exceeds the context window is summarised, not cut', async () => {
  // The sentence has 33 characters with its space, so this text has 13,200. Two of them are too
  // much for the context window of the test model.
  const long = 'Everything about the lighthouse. '.repeat(400);
  model.replies = [
    { text: 'Noted.' },
    { text: 'They speak of a lighthouse.' },
    { text: 'Noted again.' },
    { text: 'Of the lighthouse.' },
  ];
  await tolva.ask(long);
  await tolva.ask(long);
  expect((await tolva.ask('What do I speak of?')).text).toBe('Of the lighthouse.');
  expect(lastMessages()).toContain('They speak of a lighthouse.');
  // The limit is 26,400 characters, the length of both long messages. Staying below it shows that
  // they are not both sent in full beside the summary.
  expect(lastMessages().length).toBeLessThan(long.length * 2);
});
