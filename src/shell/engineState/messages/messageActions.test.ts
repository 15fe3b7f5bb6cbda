// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { EngineError } from '../../../engine/errors';
import { pending } from '../../stores/testing/fakes';
import { connectedEngine, makeMessage, settle } from '../testEngine';

beforeEach(() => {
  // Faking just these two lets a test step over the 50 ms pause of `forkWithQuote` by hand, while
  // `Date` and the other timers stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

const tag = '<attached-image path="/a/1.png" name="cat.png" />';
/**
 * The same message in two forms: `text` has the marker that the user sees, `rawText` has the
 * attachment tag that is sent to the engine.
 */
const question = makeMessage('q1', 1, {
  role: 'user',
  parentId: null,
  text: 'What is this?\n\n⟦📎 cat.png⟧',
  rawText: `What is this?\n\n${tag}`,
});
/**
 * Sets the flags that the actions branch on. 404, 405 and 501 lead to a fallback, 409 means busy,
 * and other codes such as 500 or 0 set neither flag.
 */
const failed = (status: number) => ({
  ok: false,
  status,
  unsupported: [404, 405, 501].includes(status),
  busy: status === 409,
});

describe('editing and regenerating', () => {
  it('resends the attached files, and shows the new version', async () => {
    const { engine, calls, texts } = await connectedEngine();
    engine.mergeThreadSeq70('a-main', [question, makeMessage('a1', 2, { parentId: 'q1' })]);
    const message = makeMessage('q2', 3, { role: 'user', parentId: null, text: 'And this?' });
    calls.editMessageSeq65.mockResolvedValue({ ok: true, message });
    // A successful edit loads the thread again without waiting for it, so this page has to agree
    // with the new version.
    const page = { messages: [question, message], hasMore: false, activeLeafId: 'q2' };
    calls.getThread.mockResolvedValue(page);
    expect(await engine.regenerateSeq65(question)).toBe(true);
    // The marker becomes the tag again, and the space at the end is trimmed before sending.
    expect(await engine.editAndResendSeq65(question, 'And this? ⟦📎 cat.png⟧ ')).toBe(true);
    // Index 3 is the text that was sent. Regenerating passes `rawText` on unchanged.
    expect(calls.editMessageSeq65.mock.calls.map((call) => call[3])).toEqual([
      question.rawText,
      `And this? ${tag}`,
    ]);
    await settle();
    // `q1` and `q2` both have no parent, so they are versions of the same message, and just the
    // branch of the active leaf `q2` is visible.
    expect(texts()).toEqual(['And this?']);
  });

  // A busy engine gets the same notice whatever the action was. For the 500, the notice is the one
  // that `resend` passes to `refuse`.
  it.each([
    ['is busy', 409, 'Wait for the reply to finish and try again'],
    ['reports an error', 500, "Couldn't edit the message. Try again."],
  ])('shows a notice when the engine %s', async (_, status, notice) => {
    const { engine, calls } = await connectedEngine();
    calls.editMessageSeq65.mockResolvedValue(failed(status));
    expect(await engine.editAndResendSeq65(question, 'New')).toBe(false);
    expect(engine.get().notice).toBe(notice);
  });

  it('leaves the refusal of a shared bot to its dock instead of showing a notice', async () => {
    const { engine, calls } = await connectedEngine();
    const refusal = 'ERR_CAP_EXCEEDED: The budget is used up.';
    // The outcome is busy as well, but `refuse` looks at `refusal` first, so the busy notice must
    // not appear.
    calls.editMessageSeq65.mockResolvedValue({ ...failed(409), refusal });
    expect(await engine.regenerateSeq65(question)).toBe(false);
    expect(engine.get()).toMatchObject({ sendErrorRaw: refusal, notice: null });
  });

  it('sends a new message if the engine cannot edit, and fails if that fails too', async () => {
    const { engine, calls } = await connectedEngine();
    // 501 counts as unsupported, which makes `resend` pass the text on to `sendMessage`.
    calls.editMessageSeq65.mockResolvedValue(failed(501));
    calls.sendMessage.mockResolvedValueOnce({ ok: true, threadId: 'a-main' });
    expect(await engine.editAndResendSeq65(question, 'New')).toBe(true);
    // The first send used up the single success above. From here each send is rejected, and
    // `sendNew` turns that into `false` instead of throwing.
    calls.sendMessage.mockRejectedValue(new EngineError('', 500));
    expect(await engine.editAndResendSeq65(question, 'New')).toBe(false);
    // Continuing a stopped answer goes through `sendNew` too, so it fails in the same way.
    expect(await engine.continueStoppedSeq65()).toBe(false);
  });
});

// Each row gives the engine's outcome, the result of the action and the leaf selected at the end.
// An unsupported switch still succeeds, because the choice then applies to this page alone.
it.each([
  ['the engine confirms it', { ok: true, activeLeafId: 'a1' }, true, 'a1'],
  ['the engine does not support it', failed(404), true, 'a1'],
  ['the engine is busy', failed(409), false, 'q2'],
  ['no connection', failed(0), false, 'q2'],
])(
  'switches to another message version, and back if that fails: %s',
  async (_, outcome, result, leaf) => {
    const { engine, calls } = await connectedEngine();
    const other = makeMessage('q2', 3, { role: 'user', parentId: null });
    const messages = [question, makeMessage('a1', 2, { parentId: 'q1' }), other];
    calls.getThread.mockResolvedValue({ messages, hasMore: false, activeLeafId: 'q2' });
    await engine.loadThread('a', 'a-main');
    calls.switchBranchSeq65.mockResolvedValue(outcome);
    // This is not awaited yet, because the leaf is set before the request is answered. The next
    // check sees `q1` with its answer `a1` while the request is still open.
    const done = engine.switchBranchSeq65('q1');
    expect(engine.get().selectedMessages.map((message) => message.id)).toEqual(['q1', 'a1']);
    expect(await done).toBe(result);
    expect(engine.get().selectedLeafSeq65).toBe(leaf);
    // A notice appears exactly when the switch has failed.
    expect(engine.get().notice === null).toBe(result);
  },
);

it('a late answer does not replace the version that was chosen meanwhile', async () => {
  const { engine, calls } = await connectedEngine();
  const versions = ['q1', 'q2', 'q3'].map((id, at) => makeMessage(id, at, { parentId: null }));
  calls.getThread.mockResolvedValue({ messages: versions, hasMore: false, activeLeafId: 'q3' });
  await engine.loadThread('a', 'a-main');
  // The promise below runs its callback at once, so `answer` is the real resolver before anything
  // calls it.
  let answer = (_: object) => {};
  const late = new Promise((resolve) => {
    answer = resolve;
  });
  calls.switchBranchSeq65.mockReturnValueOnce(late);
  calls.switchBranchSeq65.mockResolvedValue({ ok: true, activeLeafId: 'q2' });
  const switched = engine.switchBranchSeq65('q1');
  // This second switch finishes while the first is still waiting, so `q2` is the chosen leaf when
  // the answer for `q1` arrives.
  await engine.switchBranchSeq65('q2');
  answer({ ok: true, activeLeafId: 'q1' });
  // The engine did accept the first switch, so it reports success even though its leaf is no
  // longer applied.
  expect(await switched).toBe(true);
  expect(engine.get().selectedLeafSeq65).toBe('q2');
});

it('returns to the version of the engine after it has refused two switches', async () => {
  const { engine, calls } = await connectedEngine();
  const versions = ['q1', 'q2', 'q3'].map((id, at) => makeMessage(id, at, { parentId: null }));
  calls.getThread.mockResolvedValue({ messages: versions, hasMore: false, activeLeafId: 'q3' });
  await engine.loadThread('a', 'a-main');
  calls.switchBranchSeq65.mockResolvedValue(failed(409));
  // Both switches start before either is refused, so the second remembers `q1` as its previous
  // version. Going back to that would show a version that was refused too. The thread that is
  // loaded after a busy answer brings back `q3`.
  await Promise.all(['q1', 'q2'].map(engine.switchBranchSeq65));
  await settle();
  expect(engine.get().selectedLeafSeq65).toBe('q3');
});

it.each(['before', 'during'])(
  'messages that were requested %s a switch do not bring back the earlier version',
  async (time) => {
    const { engine, calls } = await connectedEngine();
    const messages = ['q1', 'q2'].map((id, at) => makeMessage(id, at, { parentId: null }));
    const page = { messages, hasMore: false, activeLeafId: 'q2' };
    calls.getThread.mockResolvedValue(page);
    await engine.loadThread('a', 'a-main');
    // Two open requests let the test decide which answer comes first.
    const [pageRequest, switchRequest] = [pending<typeof page>(), pending<object>()];
    calls.getThread.mockReturnValue(pageRequest.promise);
    calls.switchBranchSeq65.mockReturnValue(switchRequest.promise);
    const load = () => engine.loadThread('a', 'a-main');
    // In the "before" case the page is requested ahead of the switch; otherwise `early` is false
    // and the request follows the switch.
    const early = time === 'before' && load();
    const switched = engine.switchBranchSeq65('q1');
    const loaded = early || load();
    // The page still names `q2` as the active leaf while the switch to `q1` is unanswered, so the
    // local choice has to win.
    pageRequest.resolve(page);
    await loaded;
    expect(engine.get().selectedLeafSeq65).toBe('q1');
    switchRequest.resolve({ ok: true, activeLeafId: 'q1' });
    await switched;
    // What another device chooses later counts again.
    await load();
    expect(engine.get().selectedLeafSeq65).toBe('q2');
  },
);

describe('forking a thread', () => {
  it('opens the thread that the engine has created', async () => {
    const { engine, calls } = await connectedEngine();
    // With a `botId` of null, the new thread is opened under the selected bot, here `a`.
    calls.forkFromMessageSeq65.mockResolvedValue({ ok: true, threadId: 'a-2', botId: null });
    expect(await engine.forkFromMessageSeq65(question)).toBe(true);
    expect(engine.get().selection).toEqual({ botId: 'a', threadId: 'a-2' });
  });

  it('does not switch threads if another chat was opened meanwhile', async () => {
    const { engine, calls } = await connectedEngine();
    let answer = (_: object) => {};
    calls.forkFromMessageSeq65.mockReturnValue(
      new Promise((resolve) => {
        answer = resolve;
      }),
    );
    const fork = engine.forkFromMessageSeq65(question);
    // The fork was started from `a-main`. Since the selection has moved on by the time the answer
    // arrives, `openFork` leaves `b-main` open.
    engine.selectThread('b', 'b-main');
    answer({ ok: true, threadId: 'a-2', botId: null });
    expect(await fork).toBe(true);
    // The fork exists all the same, so the user still gets a notice about it.
    expect(engine.get()).toMatchObject({
      selection: { threadId: 'b-main' },
      notice: expect.stringMatching(/\w/),
    });
  });

  it('quotes the message in a new thread when the engine cannot fork', async () => {
    const { engine, calls } = await connectedEngine();
    const prompts: string[] = [];
    const note = (event: Event) => prompts.push((event as CustomEvent<string>).detail);
    window.addEventListener('tolva:suggest-prompt', note);
    calls.forkFromMessageSeq65.mockResolvedValue(failed(404));
    calls.createThread.mockResolvedValue('a-2');
    const fork = engine.forkFromMessageSeq65(
      makeMessage('m', 1, { text: ` one\n${'x'.repeat(700)}` }),
    );
    // Runs the fork up to its pause: the new thread is already selected, but no prompt has been
    // sent, because the composer has to render first.
    await settle();
    expect(engine.get().selection?.threadId).toBe('a-2');
    expect(prompts).toEqual([]);
    vi.advanceTimersByTime(50);
    expect(await fork).toBe(true);
    // The text is trimmed and then cut to 600 characters: `one` and the line break take 4, which
    // leaves 596 of the 700. The quote signs are added after the cut and do not count.
    expect(prompts).toEqual([`> one\n> ${'x'.repeat(596)}\n\n`]);
    window.removeEventListener('tolva:suggest-prompt', note);

    // The engine still cannot fork, and now the fallback fails as well. The error ends as a notice
    // and `false`, not as a rejection.
    calls.createThread.mockRejectedValue(new Error('no'));
    expect(await engine.forkFromMessageSeq65(question)).toBe(false);
    expect(engine.get().notice).toBe("Couldn't fork the conversation. Try again.");
  });
});
