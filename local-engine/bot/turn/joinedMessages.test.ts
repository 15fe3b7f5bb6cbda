/*
 * Tests what becomes of a message that arrives while the model is still working: during a summary,
 * during an answer and after a tool call. Each test gets its own engine and a scripted model,
 * whose replies are queued beforehand and whose requests are recorded. sendDuring fixes the timing
 * by holding back one reply until the second message has been sent.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Reply, TestModel, toolCall } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';

let tolva: TestEngine;
let model: TestModel;
beforeEach(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  await tolva.connectModel(model);
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

const long = 'Everything about the lighthouse. '.repeat(400);
const lastMessages = () => JSON.stringify(model.requests.at(-1)?.messages);

/** Sends a message, and another one while the model works on the last of these replies. */
async function sendDuring(replies: Reply[], text: string, joined: string): Promise<void> {
  // The promise runs its callback at once, so the real function has replaced this empty one before
  // anything is sent.
  let release = () => {};
  const after = new Promise<void>((resolve) => {
    release = resolve;
  });
  // Goes in front of the replies that the test has queued, which are thus left for the requests
  // that follow.
  model.replies.unshift(...replies.slice(0, -1), { ...replies.at(-1), after });
  const count = model.requests.length;
  await tolva.send(text);
  // With two replies this waits for two more requests: the last one has then reached the model,
  // and its reply is still held.
  await expect.poll(() => model.requests.length).toBe(count + replies.length);
  await tolva.send(joined);
  release();
}

test('a message sent while the chat is summarised is answered once', async () => {
  model.replies = [{ text: 'Noted.' }];
  await tolva.ask(long);
  // The second reply is a spare: it would become the last message if the joined one were answered
  // again.
  model.replies = [{ text: 'Both are done.' }, { text: 'The table is booked again.' }];
  await sendDuring([{ text: 'They speak of a lighthouse.' }], long, 'Book a table');
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('Both are done.');
  expect(lastMessages()).toContain('They speak of a lighthouse.');
  expect(lastMessages()).toContain('Book a table');
});

test('a summary leaves a message open that was sent during an answer, but not what was answered', async () => {
  const { id, threadId } = await tolva.mainBot();
  model.replies = [{ text: '', isSilent: true }];
  await sendDuring([{ text: 'The table is booked.' }], 'Book a table', 'Buy red paint');
  // The second request belongs to the message that joined. Interrupting before it arrives would
  // not test a message left open.
  await expect.poll(() => model.requests.length).toBe(2);
  await tolva.call('POST', `/api/bots/${id}/interrupt`, { threadId });
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('The table is booked.');

  // The first reply serves the summary, the second the answer to "Go on".
  model.replies = [{ text: 'We spoke of red things.' }, { text: 'The paint is bought.' }];
  await tolva.call('POST', `/api/threads/${threadId}/compact`, {});
  await tolva.ask('Go on');
  expect(lastMessages()).toContain('We spoke of red things.');
  expect(lastMessages()).toContain('Buy red paint');
  expect(lastMessages()).not.toContain('Book a table');
});

test('a model that says nothing after its last step is asked again, also if a message has joined', async () => {
  model.replies = [{ text: 'Here are both.' }];
  const search = { calls: [toolCall('session_search', { words: 'tea' })] };
  // The empty reply, with neither text nor calls, is the one held back, so the message joins after
  // the search.
  await sendDuring([search, {}], 'Look for tea', 'And for milk');
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('Here are both.');
});
