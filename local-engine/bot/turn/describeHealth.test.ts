/*
 * Checks, through the HTTP interface of a test engine, how the main bot reports on the other bots,
 * routines, errors and limits, and how a new bot comes about. Each test gets a fresh engine with
 * three visible bots, the main one first, and the tests rely on that order and number. Without a
 * connected model the built-in practice answers respond; the last test scripts a model instead.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestModel, toolCall } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

interface Told {
  id: string;
  threadId: string;
  name: string;
  description?: string;
  hidden?: boolean;
}
const bots = async () => (await tolva.call<{ bots: Told[] }>('GET', '/api/bots')).body.bots;
/**
 * The text doubles as the send id, so the same text sent twice would count as one message.
 */
const send = ({ id, threadId }: Told, text: string, headers = {}) =>
  tolva.call('POST', `/api/bots/${id}/messages`, { text, threadId, sendId: text }, headers);

test('the main bot lists which bots work, which ones wait and what runs next', async () => {
  const [, mira, otto] = (await bots()) as [Told, Told, Told];
  await send(mira, 'slow, please');
  await send(otto, 'ask');
  // Waits for this thread alone, because the turn of the other bot has to be still running when
  // the question is asked.
  await tolva.waitUntilIdle(otto.threadId);
  const schedule = { type: 'cron', expression: '0 3 * * *', timeZone: 'UTC' };
  const routine = { name: 'Digest', prompt: 'table', botId: mira.id, enabled: true, schedule };
  await tolva.call('POST', '/api/routines', routine, { 'x-tolva-time-zone': 'Asia/Kolkata' });
  const { text } = await tolva.ask('What are my bots doing right now?');
  expect(text).toContain('- **Mira** is working on “slow, please”');
  expect(text).toContain('- **Otto** is waiting for your answer (1)');
  expect(text).toContain('Free right now: **Tolva**.');
  // 03:00 in UTC is 08:30 in Kolkata, five and a half hours ahead: the schedule keeps its own
  // zone, and the answer uses that of the user.
  expect(text).toMatch(/\*\*Digest\*\*: \w+ \d+ at 08:30 AM$/);
  tolva.engine.turns.get(mira.threadId)?.stop();
});

// The s flag lets a pattern span paragraphs, so the first two rows also check that errors, models
// and limits come in this order.
test.each([
  [
    'Check errors, subscriptions and limits',
    /No routine has failed .*a model of your own .*No spending cap/s,
  ],
  ['Проверь ошибки, подписки и лимиты', /сбоев рутин не было.*Своя модель.*Лимит расходов/s],
  ['Чем сейчас заняты мои боты?', /^Сейчас без задач: .*Mira/],
  ['Set up a morning routine', /only starts if you agree/],
  ['Настрой утреннюю рутину', /Я могу|сводк/],
])('the main bot answers “%s”', async (question, words) => {
  const language = /[а-я]/i.test(question) ? 'ru' : 'en';
  await tolva.call('GET', '/api/bots', undefined, { 'accept-language': language });
  const main = (await bots())[0] as Told;
  await send(main, question, { 'accept-language': language });
  const answer = (await tolva.waitUntilIdle()).at(-1);
  expect(answer?.text).toMatch(words);
  // Only the two requests to set up a routine may bring a card; the status questions must not.
  expect(answer?.card !== undefined).toBe(/routine|рутину/.test(question));
});

test('creates a new bot from the values of a form', async () => {
  const asked = await tolva.ask('Create a new bot for my task');
  const values = { name: 'Ada', job: 'Reads my contracts.' };
  const widgetAction = { messageId: asked.id, ref: 'go', rev: 1, values };
  // The form is sent with an empty text, so the name and job can come only from its values.
  expect((await tolva.send('', { widgetAction })).status).toBe(200);
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toContain('**Ada** is now in your list');
  expect((await bots()).at(-1)).toMatchObject({ name: 'Ada', description: 'Reads my contracts.' });
});

test('a model sees the status of all bots, and creates a bot only after approval', async () => {
  const model = await TestModel.start();
  const instanceId = await tolva.connectModel(model);
  const { threadId } = await tolva.mainBot();
  const call = (name: string, input = {}) => ({
    calls: [toolCall(name, input)],
  });
  const ada = { name: 'Ada', description: 'Reads my contracts.' };
  model.replies = [call('list_bots'), call('propose_team_setup', ada), { text: 'Ada is there.' }];

  const { card } = await tolva.ask('I need a bot for my contracts');
  // The second request carries the result of list_bots, the first scripted call.
  expect(JSON.stringify(model.requests[1]?.messages)).toContain('Free right now: ');
  expect(card).toMatchObject({ title: 'Create the bot “Ada”?', subtitle: ada.description });
  // The card alone creates nothing: there are still three bots until it is allowed.
  expect(await bots()).toHaveLength(3);
  const yes = { requestId: card?.requestId, behavior: 'allow' };
  await tolva.call('POST', `/api/threads/${threadId}/respond`, yes);
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('Ada is there.');
  // The new bot also takes over the connected model.
  expect((await bots()).at(-1)).toMatchObject({
    ...ada,
    modelSelection: { instanceId, model: 'small' },
  });
  await model.stop();
});
