/*
 * Runs whole room conversations against a started engine and a test model, and checks what the
 * model received as well as what the bots said. Both servers are started afresh for each test, and
 * each test connects them before it adds bots. Replies queued in `replies` are used first, then
 * `createReply` makes the answers.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type ModelRequest, TestModel } from '../integrations/models/testModel';
import { TestEngine } from '../testEngine';
import { addBots, openRoom, type RoomClient } from './testRoom';

let tolva: TestEngine;
let model: TestModel;
beforeEach(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

/** Returns the beginning of the last message of another author that the model received. */
const lastQuestionIn = ({ messages }: ModelRequest): string =>
  JSON.stringify(messages.at(-1)?.content)
    .match(/(Ada Lovelace|\w+ \(a bot\)): \w+/g)
    ?.at(-1) ?? 'nothing';

test('each bot answers the message addressed to it while other messages are queued', async () => {
  await tolva.connectModel(model);
  const { owner, guests } = await openRoom(tolva, ['ada.lovelace@example.test']);
  const [owl, fox] = (await addBots(tolva, owner, ['Owl', 'Fox'])) as [string, string];
  const [ada] = guests as [RoomClient];
  let release = () => {};
  const after = new Promise<void>((resolve) => {
    release = resolve;
  });
  // Held back until `release()`, so that the other two messages arrive while the first turn is
  // still running.
  model.replies.push({ text: 'First things first.', after });
  model.createReply = (asked) => ({ text: `To ${lastQuestionIn(asked)}` });
  await ada.send('first', [owl]);
  await ada.send('second', [owl]);
  await ada.send('third', [fox]);
  release();
  const { messages } = await owner.waitUntilIdle();
  const answers = messages.filter(({ turnId }) => turnId).map(({ text }) => text);
  // Owl names "second" although "third" was already in the thread: its own question has been moved
  // to the end of its history.
  expect(answers).toEqual([
    'First things first.',
    'To Ada Lovelace: second',
    'To Ada Lovelace: third',
  ]);
});

test('a bot reads the files that were sent to the room', async () => {
  await tolva.connectModel(model);
  const { owner } = await openRoom(tolva, []);
  await addBots(tolva, owner, ['Owl']);
  const given = await tolva.fetch(`/api/rooms/${owner.roomId}/files?name=menu.txt`, {
    method: 'POST',
    headers: { 'content-type': 'text/plain' },
    body: 'Beans and rice',
  });
  const { path } = (await given.json()) as { path: string };
  // The upload only returns a path; the message has to refer to it for the bot to see the file.
  const message = { text: 'What is for lunch?', files: [path], clientMessageId: 'one' };
  await owner.call('POST', '/messages', message);
  await owner.waitUntilIdle();
  expect(JSON.stringify(model.requests.at(-1)?.messages.at(-1))).toContain('Beans and rice');
});

test('a long room conversation stays valid for the model after another bot has used a tool', async () => {
  model.rules = { window: 8000 };
  await tolva.connectModel(model);
  const { owner } = await openRoom(tolva, []);
  const [owl, fox] = (await addBots(tolva, owner, ['Owl', 'Fox'])) as [string, string];
  // Fox's turn has two steps, a tool call and a text. The call must not turn up in Owl's history
  // as a step without its counterpart.
  model.replies.push({ calls: [{ name: 'memory_read', arguments: '{}' }] }, { text: 'Nothing.' });
  await owner.send('Look it up', [fox]);
  await owner.waitUntilIdle();
  model.createReply = () => ({ text: 'word '.repeat(600) });
  // Each round adds 300 words of a person and 600 of the bot, 12,600 in all, to press against the
  // window of 8000 set above.
  for (let next = 0; next < 14; next += 1) {
    await owner.send('talk '.repeat(300), [owl]);
    await owner.waitUntilIdle();
  }
  expect(model.faults).toEqual([]);
});
