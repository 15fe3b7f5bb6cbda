/*
 * Runs whole rooms against a test model to check what a bot gets to read: the question it answers,
 * files that people sent, and a long talk with other bots in it. The model's answers are either
 * queued in replies or computed by think from the request, and quiet() is awaited before results
 * are read.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Asked, TestModel } from '../reach/models/testModel';
import { TestEngine } from '../testEngine';
import { bringBots, openRoom, type Seat } from './testRoom';

/**
 * Both are started anew for each test, because queued replies, think and rules stay set on the
 * model.
 */
let tolva: TestEngine;
let model: TestModel;
beforeEach(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

/** Lets the rooms of the owner answer with a model that reads 8,000 tokens. */
async function giveModel(): Promise<void> {
  const { body } = await tolva.call('POST', '/api/instances/openai-compat', {
    displayName: 'Maker',
    url: model.url,
  });
  const { id } = await tolva.mainBot();
  const modelSelection = { instanceId: body.instanceId, model: 'small' };
  await tolva.call('PATCH', `/api/bots/${id}`, { modelSelection });
}

/** Whose words stand last in what the model was asked. */
const questionIn = ({ messages }: Asked): string =>
  JSON.stringify(messages.at(-1)?.content)
    .match(/(Ada Lovelace|\w+ \(a bot\)): \w+/g)
    ?.at(-1) ?? 'nothing';

test('each bot answers what it was asked, also while others ask', async () => {
  await giveModel();
  const { owner, guests } = await openRoom(tolva, ['ada.lovelace@example.test']);
  const [owl, fox] = (await bringBots(tolva, owner, ['Owl', 'Fox'])) as [string, string];
  const [ada] = guests as [Seat];
  // The first answer waits for this promise, so the messages that follow arrive while the bot is
  // still busy.
  let go = () => {};
  const after = new Promise<void>((resolve) => {
    go = resolve;
  });
  model.replies.push({ text: 'First things first.', after });
  // Each later answer repeats the last words that the model was given, which makes the order of
  // the talk visible in the room.
  model.think = (asked) => ({ text: `To ${questionIn(asked)}` });
  await ada.say('first', [owl]);
  await ada.say('second', [owl]);
  await ada.say('third', [fox]);
  go();
  const { messages } = await owner.quiet();
  const answers = messages.filter(({ turnId }) => turnId).map(({ text }) => text);
  // When the second answer begins, the third message is already in the talk. The bot must still
  // find "second" last, which works because heardBy moves its question to the end.
  expect(answers).toEqual([
    'First things first.',
    'To Ada Lovelace: second',
    'To Ada Lovelace: third',
  ]);
});

test('a bot reads the files that people have sent', async () => {
  await giveModel();
  const { owner } = await openRoom(tolva, []);
  await bringBots(tolva, owner, ['Owl']);
  const given = await fetch(`${tolva.url}/api/rooms/${owner.roomId}/files?name=menu.txt`, {
    method: 'POST',
    headers: { 'content-type': 'text/plain' },
    body: 'Beans and rice',
  });
  const { path } = (await given.json()) as { path: string };
  // A message refers to an uploaded file by the path that the upload returned.
  const message = { text: 'What is for lunch?', files: [path], clientMessageId: 'one' };
  await owner.call('POST', '/messages', message);
  await owner.quiet();
  // The content has to be in the last message of the request, beside the question, and not just
  // somewhere in the talk.
  expect(JSON.stringify(model.asked.at(-1)?.messages.at(-1))).toContain('Beans and rice');
});

test('a long talk goes on although one bot does not hear what another has done', async () => {
  model.rules = { window: 8000 };
  await giveModel();
  const { owner } = await openRoom(tolva, []);
  const [owl, fox] = (await bringBots(tolva, owner, ['Owl', 'Fox'])) as [string, string];
  // One turn with two requests: first a tool call, then the answer. The tool call is what the
  // other bot does not get to hear.
  model.replies.push({ calls: [{ name: 'memory_read', arguments: '{}' }] }, { text: 'Nothing.' });
  await owner.say('Look it up', [fox]);
  await owner.quiet();
  model.think = () => ({ text: 'word '.repeat(600) });
  // Each round adds about 900 words, 300 asked and 600 answered. After 14 rounds that is some
  // 12,600, well beyond the window of 8,000 tokens, so the talk cannot be sent whole.
  for (let next = 0; next < 14; next += 1) {
    await owner.say('talk '.repeat(300), [owl]);
    await owner.quiet();
  }
  expect(model.faults).toEqual([]);
});
