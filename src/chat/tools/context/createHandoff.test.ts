// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { connectedEngine, makeMessage, settle } from '../../../shell/engineState/testEngine';
import { createContextActions } from './createContextActions';
import { createHandoff, findSummaryReply, SUMMARY_WAIT_MS } from './createHandoff';

// The reload interval and the timeout run on fake time, so minutes of waiting pass at once.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Connects an engine and starts watching it. Without watch, no engine change would trigger the
 * check for a reply, and the handoff would stay in its summarizing phase until the timeout.
 */
async function open() {
  const { engine, calls } = await connectedEngine(({ calls }) => {
    calls.createThread.mockResolvedValue('a-new');
    // Returns the sent text as a user message, which the handoff merges into the thread. The
    // search for the summary starts after this message. The text length in the id keeps different
    // texts apart.
    calls.sendMessage.mockImplementation(async (_bot: string, threadId: string, text: string) => ({
      ok: true,
      threadId,
      message: makeMessage(`${threadId}:${text.length}`, 5, { role: 'user', text }),
    }));
  });
  const handoff = createHandoff(engine);
  handoff.watch();
  // Uses the same id each time, so a later answer takes the place of the earlier one.
  const answer = (text: string, values = {}) =>
    engine.mergeThreadSeq70('a-main', [makeMessage('reply', 6, { text, ...values })]);
  return { engine, calls, handoff, answer };
}

it('starts a new thread with the summary, once the user is back in the old thread', async () => {
  const { engine, calls, handoff, answer } = await open();
  await handoff.start();
  // Has no effect, because a start during the summarizing phase returns early.
  await handoff.start();
  expect(calls.sendMessage).toHaveBeenCalledOnce();
  // Replies are checked only while the old thread is selected, so the answer waits there until the
  // user returns.
  engine.selectThread('b', 'b-main');
  answer('All of it');
  await settle();
  expect(handoff.get().phase).toBe('summarizing');
  engine.selectThread('a', 'a-main');
  await settle();
  expect(calls.createThread.mock.calls).toEqual([['a', 'Continued: a']]);
  const [botId, threadId, text] = calls.sendMessage.mock.lastCall ?? [];
  expect([botId, threadId]).toEqual(['a', 'a-new']);
  expect(text).toContain('\n\nAll of it\n\n');
  expect(engine.get().selection?.threadId).toBe('a-new');
  expect(handoff.get()).toEqual({ phase: 'idle', error: null });
});

it('reloads the thread while waiting for the summary, and fails after a timeout', async () => {
  const { calls, handoff } = await open();
  await handoff.start();
  const before = calls.getThread.mock.calls.length;
  // Reloads are 8 seconds apart, so 16 seconds contain two.
  await vi.advanceTimersByTimeAsync(16_000);
  expect(calls.getThread.mock.calls.length).toBe(before + 2);
  await vi.advanceTimersByTimeAsync(SUMMARY_WAIT_MS);
  expect(handoff.get()).toEqual({
    phase: 'error',
    error: "The summary didn't arrive in time. Try again.",
  });
  const after = calls.getThread.mock.calls.length;
  // The timeout also clears the reload interval, so the number of loads must stay the same.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(calls.getThread.mock.calls.length).toBe(after);
});

it('ignores a summary after cancelling, and does not use an error as the summary', async () => {
  const { calls, handoff, answer } = await open();
  await handoff.start();
  handoff.cancel();
  answer('Too late');
  await settle();
  expect(handoff.get().phase).toBe('idle');
  // Blanks the late reply. Empty texts are skipped, so the second request can't pick it up as its
  // summary.
  answer('');
  await handoff.start();
  // This reply has no failure flag; its wording alone marks it as a quota notice.
  answer('Error: usage limit reached, try again in 5 minutes');
  await settle();
  expect(handoff.get()).toEqual({ phase: 'error', error: "Couldn't send. Try again." });
  expect(calls.createThread).not.toHaveBeenCalled();
});

it('does not use the reason of a failed answer as the summary', async () => {
  const { calls, handoff, answer } = await open();
  await handoff.start();
  // Here the flag decides, since the text would pass as a summary.
  answer('This answer was cut off.', { turnTerminal: true, hasFailed: true });
  await settle();
  expect(handoff.get().phase).toBe('error');
  expect(calls.createThread).not.toHaveBeenCalled();
});

it('stays in another chat that the user opened while the new thread was created', async () => {
  const { engine, calls, handoff, answer } = await open();
  const made: ((id: string) => void)[] = [];
  calls.createThread.mockImplementation(() => new Promise((resolve) => made.push(resolve)));
  // Opens another chat while the thread is still being created, then lets the creation finish. The
  // other chat must stay selected.
  const goAway = async () => {
    await settle();
    engine.selectThread('b', 'b-main');
    made.pop()?.('a-new');
    await settle();
    expect(engine.get().selection?.threadId).toBe('b-main');
  };
  const fresh = createContextActions(engine).startFresh();
  await goAway();
  expect(await fresh).toBe(true);

  // Both start and the check for a reply depend on the selected thread, so the test returns to the
  // old one first.
  engine.selectThread('a', 'a-main');
  await handoff.start();
  answer('All of it');
  await goAway();
  // The notice appears even though the view did not switch.
  expect(engine.get().notice).toMatch(/^New chat created with/);
});

const request = { text: 'Sum up', sentAt: 10 };
/**
 * The trailing space checks that request and message are compared after trimming.
 */
const question = makeMessage('q', 20, { role: 'user', text: 'Sum up ' });
const createReply = (id: string, values = {}) => makeMessage(id, 30, values);

it.each([
  ['no reply yet', [createReply('old'), question], false, null],
  ['a reply that is still growing', [question, createReply('one')], true, null],
  [
    'a reply whose turn has ended',
    [createReply('old'), question, createReply('one')],
    false,
    'one',
  ],
  [
    'a reply that is followed by another message',
    [question, createReply('one'), createReply('two')],
    true,
    'one',
  ],
  ['only tool steps', [question, createReply('step', { kind: 'activity' })], false, null],
  [
    'a reply to an earlier identical request',
    [question, createReply('one'), question],
    false,
    null,
  ],
  [
    'the request is missing, but a later reply exists',
    [makeMessage('old', 5), createReply('one')],
    false,
    'one',
  ],
])('finds the summary reply only when it is complete: %s', (_, messages, isBusy, expected) => {
  // While the bot is busy, its last message may still grow, so a reply counts only once another
  // bot message follows. If the request is missing, the time decides: with sentAt 10, the message
  // at 5 is dropped and the one at 30 is kept.
  expect(findSummaryReply(messages, request, isBusy)?.text ?? null).toBe(expected);
});
