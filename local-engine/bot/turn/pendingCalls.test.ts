/*
 * Runs a whole engine against a scripted model and checks what becomes of the calls in one model
 * answer when one of them has to wait for the user. A test queues the model's answers in
 * `model.replies`, talks to the bot over the engine's API, and then compares two things: the
 * routines that exist, and the results that the last request carries to the model. The helpers
 * share the engine, the model and the bot through file variables, which are set anew before each
 * test.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestModel, toolCall } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';

let tolva: TestEngine;
let model: TestModel;
let bot: { id: string; threadId: string };

beforeEach(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  await tolva.connectModel(model, 'large');
  bot = await tolva.mainBot();
  await change({ requireAvailableModel: true });
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

const change = (fields: object) => tolva.call('PATCH', `/api/bots/${bot.id}`, fields);
const plan = (name: string) =>
  toolCall('trigger', { name, prompt: `Do ${name}.`, schedule: '0 8 * * 1' });
const remove = (name: string) => toolCall('remove_automation', { name });
const searchCall = { name: 'session_search', arguments: '{"words":"lighthouse"}' };
const routines = async () =>
  (await tolva.call<{ routines: { name: string }[] }>('GET', '/api/routines')).body.routines
    .map(({ name }) => name)
    .toSorted();
/**
 * Decides on the card of the message and waits for the engine to come to rest. The result is the
 * newest message that is no digest: the next card if another call needs approval, otherwise the
 * model's answer.
 */
const answer = async (message: MessageRecord | undefined, fields: object) => {
  const requestId = message?.card?.requestId;
  const path = `/api/threads/${bot.threadId}/respond`;
  expect((await tolva.call('POST', path, { requestId, ...fields })).status).toBe(200);
  return (await tolva.waitUntilIdle()).findLast(({ kind }) => kind !== 'digest');
};
/** The results that the model reads, by the name of the tool or the routine. */
const readResults = (): Record<string, string> => {
  // Only the last request is read. If two calls share a key, the later one wins, and a call
  // without a result gives the text 'undefined'.
  const messages = model.requests.at(-1)?.messages ?? [];
  const calls = messages.flatMap(({ tool_calls = [] }) => tool_calls);
  return Object.fromEntries(
    calls.map(({ id, function: { name, arguments: given } }) => [
      JSON.parse(given).name ?? name,
      String(messages.find(({ tool_call_id }) => tool_call_id === id)?.content),
    ]),
  );
};

test('an approval for the chat runs all changes of one answer, and then the model answers', async () => {
  model.replies = [
    { calls: [plan('Letters'), plan('Garden'), searchCall, plan('Taxes')] },
    { text: 'All three are planned.' },
  ];
  const card = await tolva.ask('Plan three things');
  expect(await routines()).toEqual([]);
  expect(JSON.stringify(card)).not.toContain('Garden');
  // After the restart the waiting calls can only come from stored messages, so Garden, the search
  // and Taxes must have been kept there.
  tolva = await tolva.restart();
  const last = await answer(card, { behavior: 'allow', always: true });
  expect(last?.text).toBe('All three are planned.');
  expect(await routines()).toEqual(['Garden', 'Letters', 'Taxes']);
  expect(readResults()).toMatchObject({
    Letters: expect.stringContaining('exists now'),
    Garden: expect.stringContaining('This is done'),
    session_search: expect.stringContaining('found'),
    Taxes: expect.stringContaining('This is done'),
  });
  const cards = (await tolva.messages()).flatMap(({ card }) => card ?? []);
  expect(cards.map(({ autoApplied = false }) => autoApplied)).toEqual([false, true, true]);
  const { requestId } = cards.at(-1) ?? {};
  await tolva.call('POST', `/api/threads/${bot.threadId}/undo`, { requestId });
  expect(await routines()).toEqual(['Garden', 'Letters']);
});

test('with full access a bot makes all changes before it answers', async () => {
  await change({ approvalMode: 'full' });
  model.replies = [{ calls: [plan('One'), plan('Two'), plan('Three')] }, { text: 'Planned.' }];
  expect((await tolva.ask('Plan them')).text).toBe('Planned.');
  expect(await routines()).toEqual(['One', 'Three', 'Two']);
  // No routine is called Nine. Its removal stands before that of Three, so the empty list below
  // shows that a failed call does not stop the ones behind it.
  model.replies = [{ calls: [remove('One'), remove('Two'), remove('Nine'), remove('Three')] }];
  model.replies.push({ text: 'They are gone.' });
  expect((await tolva.ask('Remove them')).text).toBe('They are gone.');
  expect(await routines()).toEqual([]);
  expect(readResults().Nine).toContain('Error');
});

test('each change needs its own approval, and a denial cancels the remaining calls', async () => {
  model.replies = [
    { calls: [plan('One'), plan('Two'), plan('Three'), searchCall] },
    { text: 'As you say.' },
  ];
  const first = await tolva.ask('Plan them');
  const second = await answer(first, { behavior: 'allow' });
  expect(second?.card).toMatchObject({ title: 'Two', requestType: 'permission' });
  // The second question comes from the same model answer. Another request here would mean that the
  // model was asked between the two decisions.
  expect(model.requests).toHaveLength(1);
  expect((await answer(second, { behavior: 'deny' }))?.text).toBe('As you say.');
  expect(await routines()).toEqual(['One']);
  // The search is skipped too, although it changes nothing, because it stands behind the denied
  // call.
  expect(readResults()).toMatchObject({
    One: expect.stringContaining('exists now'),
    Two: expect.stringContaining('said no'),
    Three: expect.stringContaining('was not done, because the user said no'),
    session_search: expect.stringContaining('was not done'),
  });
});

test('a message sent since the question cancels the remaining calls', async () => {
  model.replies = [{ calls: [plan('One'), plan('Two')] }, { text: 'Only the first, then.' }];
  const card = await tolva.ask('Plan them');
  await tolva.ask('But leave the second one');
  expect(readResults().Two).toContain('was not done');
  model.replies = [{ text: 'One it is.' }];
  // The late approval still counts for One itself, but `findCallsToResume` returns nothing for Two
  // once another message was sent after the question.
  expect((await answer(card, { behavior: 'allow' }))?.text).toBe('One it is.');
  expect(await routines()).toEqual(['One']);
});

test('an undone change is news for the model, also after a summary', async () => {
  const undoLast = async () => {
    const { requestId } = (await tolva.messages()).findLast(({ card }) => card)?.card ?? {};
    await tolva.call('POST', `/api/threads/${bot.threadId}/undo`, { requestId });
  };
  model.replies = [{ calls: [plan('One')] }, { text: 'Planned.' }];
  await answer(await tolva.ask('Plan one'), { behavior: 'allow', always: true });
  model.replies = [{ calls: [plan('Two')] }, { text: 'Planned too.' }, { text: 'I see.' }];
  await tolva.ask('Plan two');
  const known = model.requests.at(-1)?.messages ?? [];
  await undoLast();
  await tolva.ask('Better not');
  const sent = model.requests.at(-1)?.messages ?? [];
  // The undoing must not alter what the model has already read. It is told at the end, in the same
  // message as the user's next words.
  expect(sent.slice(0, known.length)).toEqual(known);
  expect(sent.at(-1)?.content).toMatch(/trigger .*Two.*The user has undone this.*Better not/s);

  model.replies = [{ calls: [plan('Three')] }, { text: 'Planned.' }, { text: 'They plan things.' }];
  await tolva.ask('Plan three');
  await tolva.call('POST', `/api/threads/${bot.threadId}/compact`, {});
  await undoLast();
  await tolva.ask('What is planned?');
  const { messages } = model.requests.at(-1) ?? {};
  // Two parts mean that the sentence occurs once, so the undoing of Two is not told again after
  // the summary. The pattern allows no `<` after `trigger`, which ties the sentence to Three.
  const undone = JSON.stringify(messages).split('The user has undone this.');
  expect(undone).toEqual([expect.stringMatching(/trigger [^<]*Three[^<]*$/), expect.anything()]);
});

test('an answer typed below a question is told once, and after an edit only the new one', async () => {
  const question = { question: 'Which colour?', options: ['Red', 'Blue'] };
  const calls = [toolCall('show_widget', question)];
  model.replies = [{ calls }, { text: 'Violet.' }, { text: 'Green.' }];
  await tolva.ask('Paint it');
  await tolva.ask('Rather violet');
  // The pattern is case-sensitive: it finds the user's 'Rather violet' but not the model's
  // 'Violet.'. A single match therefore means that the typed answer is not repeated elsewhere in
  // the request.
  const read = () => JSON.stringify(model.requests.at(-1)?.messages).match(/violet|green/g);
  expect(read()).toEqual(['violet']);
  const { id } = (await tolva.messages()).findLast(({ role }) => role === 'user') ?? {};
  const edit = { text: 'Rather green', threadId: bot.threadId, sendId: 'edit' };
  await tolva.call('POST', `/api/bots/${bot.id}/messages/${id}/edit`, edit);
  await tolva.waitUntilIdle();
  expect(read()).toEqual(['green']);
});
