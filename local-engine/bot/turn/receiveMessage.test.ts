/*
 * Checks what becomes of a user message that is repeated, queued, stopped, steered into a running
 * turn or edited, by calling a started engine and reading back its stored messages. Every test
 * gets its own engine in `tolva`, so conversations don't mix. The prompts are keywords with known
 * practice answers, and the tests rely on a turn still running right after a send. Where timing
 * matters, a test waits for a stream frame before it acts, and for idleness before it compares
 * stored messages.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

const getUserTexts = (messages: MessageRecord[]) =>
  messages.filter(({ role }) => role === 'user').map(({ text }) => text);
/**
 * Filters before slicing, so answers in between don't use up the count.
 */
const newest = async (count: number) => getUserTexts(await tolva.messages()).slice(-count);

test('stores a repeated message once, also after a restart', async () => {
  const send = { sendId: 'one' };
  // The sends overlap on purpose. `receiveMessage` looks for an earlier send in the same
  // transaction that stores the message, so one call stores it and the other seven get that record
  // back.
  const answers = await Promise.all(Array.from({ length: 8 }, () => tolva.send('hello', send)));
  const ids = new Set(answers.map(({ body }) => (body.message as MessageRecord).id));
  expect(ids.size).toBe(1);
  await tolva.waitUntilIdle();
  // The variable has to be reassigned, because the later calls and `afterEach` use the engine it
  // holds.
  tolva = await tolva.restart();
  // A different `replyToId` doesn't matter, since an earlier send is compared by thread and text
  // alone.
  const again = await tolva.send('hello', { ...send, replyToId: 'anything' });
  expect(ids).toContain((again.body.message as MessageRecord).id);
  expect(getUserTexts(await tolva.messages()).filter((text) => text === 'hello')).toHaveLength(1);

  const other = await tolva.send('bye', send);
  const code = 'sendId already belongs to another message';
  expect(other).toMatchObject({ status: 409, body: { code } });
});

test('queued messages are sent one by one in order, and a removed one is not sent', async () => {
  // Starts the turn that keeps the next three messages waiting; without it the first of them would
  // start a turn itself.
  await tolva.send('table');
  const wait = (text: string) => tolva.send(text, { followUp: 'queue', sendId: text });
  // The awaits run from left to right, which fixes the queue order.
  const [, second] = [await wait('first'), await wait('second'), await wait('third')];
  // A repeated send id also finds a message that is still waiting, so the same `queueId` comes
  // back and nothing is queued twice.
  expect((await wait('second')).body).toEqual(second.body);
  const { id, threadId } = await tolva.mainBot();
  const path = `/api/bots/${id}/queue/${second.body.queueId}`;
  expect((await tolva.call('DELETE', path, { threadId })).status).toBe(200);
  expect((await tolva.call('DELETE', path, { threadId })).status).toBe(404);
  await tolva.waitUntilIdle();
  expect(await newest(3)).toEqual(['table', 'first', 'third']);
  // Three finished answers for three messages show that each queued message got a turn of its own.
  const answers = (await tolva.messages()).filter((message) => message.turnTerminal);
  expect(answers).toHaveLength(3);
});

test('stopping keeps only the text written so far, and starts the next message', async () => {
  const { id, threadId } = await tolva.mainBot();
  const stream = await tolva.stream();
  await tolva.send('slow');
  await tolva.send('thanks', { followUp: 'queue' });
  // Waits for the first piece of answer text, so that there is something to keep when the turn is
  // stopped.
  await stream.next((frame) => frame.event?.streamKind === 'assistant_text');
  const stopped = await tolva.call('POST', `/api/bots/${id}/interrupt`, { threadId });
  expect(stopped.body.ok).toBe(true);
  const messages = await tolva.waitUntilIdle();
  // No message stands between the two questions: the partial answer is listed apart, in `stopped`,
  // and tied to its question by `afterId`.
  const [question, next, answer] = messages.slice(-3);
  expect([question?.text, next?.text]).toEqual(['slow', 'thanks']);
  expect(answer?.text).toContain('You are welcome');
  const page = (await tolva.call('GET', `/api/threads/${threadId}/messages`)).body;
  expect(page.stopped).toMatchObject([
    { afterId: question?.id, text: expect.stringMatching(/^Good/) },
  ]);
  stream.close();
});

test('a stopped answer is part of the export, of a fork and of the search', async () => {
  const { id, threadId } = await tolva.mainBot();
  const stream = await tolva.stream();
  await tolva.send('slow');
  // Waits for the end of a paragraph. A frame without a delta becomes the text 'undefined', which
  // doesn't match.
  await stream.next((frame) => `${frame.event?.delta}`.endsWith('\n\n'));
  await tolva.call('POST', `/api/bots/${id}/interrupt`, { threadId });
  stream.close();
  const last = await tolva.ask('thanks');
  const read = async (thread: string) =>
    (await tolva.call('GET', `/api/threads/${thread}/messages`)).body;
  const [stopped] = (await read(threadId)).stopped as { text: string; afterId: string }[];
  const text = stopped?.text ?? '';

  const page = (await tolva.call('GET', `/api/tolva-export/thread/${threadId}`)).body;
  // The last three sections are the stopped answer, the question 'thanks' and its answer, so the
  // stopped one is third from the end.
  expect(String(page).split('## ').at(-3)).toMatch(/^Tolva \(stopped\) · /);
  expect(page).toContain(text);

  const from = { messageId: last.id };
  const { task } = (await tolva.call('POST', `/api/bots/${id}/tasks/${threadId}/forks`, from)).body;
  const fork = await read((task as { threadId: string }).threadId);
  // The question is looked up in the fork, because the copied partial answer must point to the
  // fork's own message.
  const asked = (fork.messages as { id: string; text: string }[]).find(
    (one) => one.text === 'slow',
  );
  expect(fork.stopped).toMatchObject([{ text, afterId: asked?.id }]);

  const { results } = (await tolva.call('GET', '/api/tolva-search?q=takes+a+moment')).body;
  const hits = (results as { threadId: string; messageId: string }[]).map((hit) => hit.messageId);
  // The partial text is found once in each thread, under the id of the question above it. Sorting
  // makes the order of the hits irrelevant.
  expect(hits.toSorted()).toEqual([asked?.id, stopped?.afterId].toSorted());
});

test('a stopped answer continues on request, also after another question', async () => {
  const { id, threadId } = await tolva.mainBot();
  const continueText = 'Please continue from where you stopped.';
  const stream = await tolva.stream();
  await tolva.send('slow');
  await stream.next((frame) => `${frame.event?.delta}`.endsWith('\n\n'));
  await tolva.call('POST', `/api/bots/${id}/interrupt`, { threadId });
  await tolva.ask('thanks');
  expect((await tolva.ask(continueText)).text).toMatch(/^You can scroll up[\s\S]*your patience\.$/);
  // The continuation has completed the stopped answer, so a second request finds nothing left.
  expect((await tolva.ask(continueText)).text).toMatch(/nothing for me to continue/);
  stream.close();
});

test('a running turn includes a queued message handed to it and a new one', async () => {
  const { id, threadId } = await tolva.mainBot();
  await tolva.send('slow');
  const { body } = await tolva.send('math', { followUp: 'queue' });
  const path = `/api/bots/${id}/queue/${body.queueId}/steer`;
  expect((await tolva.call('POST', path, { threadId })).body).toMatchObject({ steered: true });
  // Steering closes the queue item, and only a waiting item can be steered.
  expect((await tolva.call('POST', path, { threadId })).status).toBe(404);
  await tolva.send('table');
  const messages = await tolva.waitUntilIdle();
  expect(getUserTexts(messages).slice(-3)).toEqual(['slow', 'math', 'table']);
  // One answer has to cover both messages that joined the turn.
  expect(messages.at(-1)?.text).toMatch(/interest[\s\S]*bakery/);
  expect(new Set(messages.slice(-4).map(({ turnId }) => turnId)).size).toBe(2);
});

test('an edited question keeps its earlier version, and a fork contains only one of them', async () => {
  const { id, threadId } = await tolva.mainBot();
  await tolva.ask('table');
  const [question, answer] = (await tolva.messages()).slice(-2);
  const edit = { text: 'code', threadId, sendId: 'edit' };
  const path = `/api/bots/${id}/messages/${question?.id}/edit`;
  const edited = await tolva.call('POST', path, edit);
  // Comes with a new send id while the edited question is still being answered, so it is refused
  // and not taken for a repetition.
  const busy = await tolva.call('POST', path, { ...edit, sendId: 'other' });
  // The same parent makes the new version a sibling of the old one, which leaves the earlier
  // branch intact.
  expect(edited.body.message).toMatchObject({ text: 'code', parentId: question?.parentId });
  expect(busy.status).toBe(409);
  await tolva.waitUntilIdle();
  expect((await tolva.call('POST', path, edit)).body.message).toEqual(edited.body.message);

  const stream = await tolva.stream();
  const back = { threadId, messageId: question?.id };
  const switched = await tolva.call('POST', `/api/bots/${id}/active-branch`, back);
  // Choosing a question activates its whole branch, down to the answer below it.
  expect(switched.body.activeLeafId).toBe(answer?.id);
  // Other windows load the branch again.
  const patch = await stream.next((frame) => frame.kind === 'message.patch');
  expect(patch).toMatchObject({ reread: true });
  stream.close();
  const from = { messageId: answer?.id };
  const fork = await tolva.call('POST', `/api/bots/${id}/tasks/${threadId}/forks`, from);
  const copied = await tolva.messages((fork.body.task as { threadId: string }).threadId);
  expect(copied.at(-1)?.text).toBe(answer?.text);
  expect(getUserTexts(copied)).not.toContain('code');
  await tolva.ask('math');
  // The second last message is the question 'math'. Its parent shows that the chat goes on below
  // the reactivated answer, not below the edited version.
  const path2 = (await tolva.messages()).at(-2)?.parentId;
  expect(path2).toBe(answer?.id);
});

test('the practice bot summarises a chat from its messages', async () => {
  await tolva.send('Which flat is closest to a tram?');
  await tolva.waitUntilIdle();
  await tolva.send('Write a short structured summary of this chat so we can continue.');
  const answer = (await tolva.waitUntilIdle()).at(-1);
  // The bullet repeats the user's earlier question, so the summary must come from the stored chat.
  expect(answer?.text).toContain('- Which flat is closest to a tram?');
  expect(answer?.card).toBeUndefined();
});
