// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { EngineError } from '../../../engine/errors';
import type { Attachment, Message } from '../../../engine/records/types';
import { setReplyTo } from '../../../engine/replyTarget';
import { connectedEngine, makeEngine, makeMessage, runtime, settle } from '../testEngine';

beforeEach(() => {
  // Only these two functions are faked, so promises and the system clock run as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  // The reply target is shared outside the engine, so one left over would turn the next test's
  // message into a reply.
  setReplyTo(null);
  vi.useRealTimers();
});

/**
 * The id differs from that of the optimistic row. Only the send id ties the stored message to the
 * one being sent.
 */
const stored = (sendId: string, values: Partial<Message> = {}) =>
  makeMessage(`stored-${sendId}`, 2_000_000, { role: 'user', text: 'Hi', sendId, ...values });
/**
 * The message is optional, because an engine may confirm a send without returning the stored row.
 */
const answerWith = (message?: Message) => ({ ok: true, threadId: 'a-main', message });

/** A call whose response the test controls. */
function createPendingCall<T>() {
  // The promise runs its callback at once, so both placeholders have been replaced by the time the
  // object is returned.
  let respond = (_answer: T) => {};
  let refuse = (_error: unknown) => {};
  const answer = new Promise<T>((resolve, reject) => {
    respond = resolve;
    refuse = reject;
  });
  return { answer, respond, refuse };
}

describe('sending a message', () => {
  // The stored message can reach the page through the response or through the event stream. Both
  // orders must end with the same single row.
  it.each(['answer', 'stream'])(
    'shows the message immediately and without a duplicate: %s first',
    async (first) => {
      const { engine, calls, page } = await connectedEngine();
      const rows = () => engine.get().selectedMessages.map(({ id, text }) => `${id} ${text}`);
      const call = createPendingCall<ReturnType<typeof answerWith>>();
      calls.sendMessage.mockReturnValue(call.answer);
      const file: Attachment = { kind: 'file', name: 'a.txt', path: '/f/a.txt' };
      const sent = engine.sendMessage(' Hi ', 's1', [file]);
      // Checked before anything is awaited, so the row has to appear synchronously. The text is
      // trimmed, and the file is displayed as a placeholder below it.
      expect(rows()).toEqual(['optimistic-s1 Hi\n\n⟦📎 a.txt⟧']);
      expect(engine.get().busy).toBe(true);

      const frame = {
        type: 'message',
        threadId: 'a-main',
        message: stored('s1'),
        patch: false,
      } as const;
      const seen: number[] = [];
      // Records the number of rows at each state change. The set {1} expected below proves that
      // the optimistic row is swapped in one step: a 0 would be a flicker, a 2 a duplicate.
      engine.subscribe(() => seen.push(engine.get().selectedMessages.length));
      if (first === 'stream') page.emit(frame);
      call.respond(answerWith(stored('s1')));
      await sent;
      // In this order the optimistic row has already been replaced, and the event repeats a
      // message that the thread contains.
      if (first === 'answer') page.emit(frame);
      expect(rows()).toEqual(['stored-s1 Hi']);
      expect(new Set(seen)).toEqual(new Set([1]));
      expect(engine.get().sending).toBe(false);
    },
  );

  it('removes the message when the engine rejects it', async () => {
    const { engine, calls, texts } = await connectedEngine();
    calls.sendMessage.mockRejectedValue(new EngineError('too long', 413));
    // The error reaches the caller and is also kept in the state, where it stays until it is
    // cleared.
    await expect(engine.sendMessage('Hi', 's1')).rejects.toThrow('too long');
    expect(texts()).toEqual([]);
    expect(engine.get()).toMatchObject({ sendErrorRaw: 'too long', sending: false });
    engine.clearSendError();
    expect(engine.get().sendError).toBeNull();
  });

  it('shows no duplicate when a message that had already arrived is sent again', async () => {
    const { engine, calls, texts } = await connectedEngine();
    // The stored row with send id s1 is there before the send starts, as after an attempt whose
    // response was lost.
    engine.mergeThreadSeq70('a-main', [stored('s1')]);
    const call = createPendingCall<ReturnType<typeof answerWith>>();
    calls.sendMessage.mockReturnValue(call.answer);
    void engine.sendMessage('Hi', 's1').catch(() => {});
    expect(texts()).toEqual(['Hi']);
    // The failure may undo only what this send has added. The row that was stored before must
    // remain.
    call.refuse(new EngineError('', 503));
    await settle();
    expect(texts()).toEqual(['Hi']);
  });

  it('sends to the thread, and as the reply, for which the message was written', async () => {
    const { engine, calls } = await connectedEngine();
    // The response names the thread but carries no message.
    calls.sendMessage.mockImplementation(async (_bot, threadId) => ({ ok: true, threadId }));
    setReplyTo({ threadId: 'a-main', messageId: 'm1', author: 'a', text: '' });
    await engine.sendMessage('one', 's1');
    // An explicit target takes precedence over the current selection, which is b-main by the time
    // of the send.
    const target = { botId: 'a', threadId: 'a-2', replyToId: 'm7' };
    engine.selectThread('a', 'a-2');
    engine.selectThread('b', 'b-main');
    await engine.sendMessage('two', 's2', [], target);
    // A null reply id means no reply on purpose, and is passed on as null.
    await engine.sendMessage('three', 's3', [], { ...target, replyToId: null });
    expect(
      calls.sendMessage.mock.calls.map(([bot, thread, , , , reply]) => [bot, thread, reply]),
    ).toEqual([
      ['a', 'a-main', { replyToId: 'm1' }],
      ['a', 'a-2', { replyToId: 'm7' }],
      ['a', 'a-2', { replyToId: null }],
    ]);
    // Both rows belong to a-2 although another thread is selected.
    expect(engine.get().threadsSeq70['a-2']?.map((row) => row.text)).toEqual(['two', 'three']);
  });

  it('rejects a second send at the same time, and a send without a thread', async () => {
    const { engine, calls } = await connectedEngine();
    // This promise never settles, so the first send stays under way for the rest of the test.
    calls.sendMessage.mockReturnValue(new Promise(() => {}));
    void engine.sendMessage('one', 's1');
    await expect(engine.sendMessage('two', 's2')).rejects.toMatchObject({ status: 409 });
    // A fresh engine has no thread selected, which gives the same status as a send that comes too
    // early.
    await expect(makeEngine().engine.sendMessage('x', 's')).rejects.toMatchObject({ status: 409 });
  });
});

describe('follow-ups that the engine cannot queue', () => {
  // Leaves two follow-ups in the local queue. The 405 tells the page that the engine has no queue,
  // and the started turn keeps the thread busy so that neither goes out yet. Only the first one is
  // a reply.
  async function withTwo() {
    const test = await connectedEngine();
    test.calls.sendFollowUp579.mockRejectedValue(new EngineError('', 405));
    test.page.emit(runtime('turn.started'));
    setReplyTo({ threadId: 'a-main', messageId: 'm1', author: 'a', text: '' });
    await test.engine.queueMessage579('first', 's1');
    setReplyTo(null);
    await test.engine.queueMessage579('second', 's2');
    return test;
  }
  // The fourth argument of the call is the send id.
  const sendIds = (calls: { sendMessage: ReturnType<typeof vi.fn> }) =>
    calls.sendMessage.mock.calls.map((call) => call[3]);

  it('are sent one after another once the thread is idle', async () => {
    const { engine, calls, page, tab } = await withTwo();
    // The queue id of a local item is its send id with a prefix.
    expect(engine.get().selectedQueued579.map((item) => item.queueId)).toEqual([
      'local:s1',
      'local:s2',
    ]);
    const call = createPendingCall<object>();
    // The first call stays open and the later ones succeed at once. That makes it visible that s2
    // waits for the response to s1.
    calls.sendMessage.mockReturnValueOnce(call.answer);
    calls.sendMessage.mockImplementation(async (_bot, threadId) => ({ ok: true, threadId }));
    page.emit(runtime('turn.completed'));
    await settle();
    expect(sendIds(calls)).toEqual(['s1']);
    expect(calls.sendMessage.mock.calls[0]?.[5]).toEqual({ replyToId: 'm1' });
    // The follow-up has moved from the queue to the thread, and is still stored.
    expect(engine.get().selectedQueued579.map((item) => item.text)).toEqual(['second']);
    expect(engine.get().selectedMessages.map((row) => row.text)).toEqual(['first']);
    expect(tab.read('tolva-follow-ups-v1')).toContain('first');
    call.respond({ ok: true, threadId: 'a-main' });
    await settle();
    expect(sendIds(calls)).toEqual(['s1', 's2']);
    // After the last delivery the key itself is gone.
    expect(tab.read('tolva-follow-ups-v1')).toBeNull();
  });

  it('survive a reload and keep their send ids', async () => {
    const first = await withTwo();
    first.engine.stop();
    // The second engine is built from the parts of the first. No running turn is announced to it,
    // so it can send as soon as it has connected.
    const { engine, calls } = makeEngine(first);
    calls.sendMessage.mockImplementation(async (_bot, threadId) => ({ ok: true, threadId }));
    engine.start();
    await settle();
    expect(sendIds(calls)).toEqual(['s1', 's2']);
  });

  it('are retried in order with longer delays, and stop after a final rejection', async () => {
    const { engine, calls, page } = await withTwo();
    // A 503 is a temporary failure, so the follow-up is tried again instead of being refused.
    calls.sendMessage.mockRejectedValue(new EngineError('', 503));
    // The engine's clock and the fake timers have to move together. If only the timer fired, the
    // queue would compare the retry time with the old clock and find the item still waiting.
    const advanceTime = async (ms: number) => {
      page.now += ms;
      vi.advanceTimersByTime(ms);
      await settle();
    };
    page.emit(runtime('turn.completed'));
    await settle();
    expect(sendIds(calls)).toEqual(['s1']);
    // The failed item returns to the front, so the second one cannot overtake it.
    expect(engine.get().selectedQueued579.map((item) => item.text)).toEqual(['first', 'second']);
    // The first delay is 1000 ms: nothing happens after 999, and the next millisecond triggers the
    // retry. The second delay is 2000 ms and is checked in the same way.
    await advanceTime(999);
    expect(sendIds(calls)).toHaveLength(1);
    await advanceTime(1);
    expect(sendIds(calls)).toEqual(['s1', 's1']);
    await advanceTime(1999);
    expect(sendIds(calls)).toHaveLength(2);

    // The single rejection is used up first, by the third attempt at s1. A 413 is final, so s1 is
    // marked as refused and no longer blocks its thread, and s2 goes out in the same step.
    calls.sendMessage.mockRejectedValueOnce(new EngineError('', 413));
    calls.sendMessage.mockImplementation(async (_bot, threadId) => ({ ok: true, threadId }));
    await advanceTime(1);
    expect(sendIds(calls)).toEqual(['s1', 's1', 's1', 's2']);
    // Far beyond the longest delay of 30 seconds, so a retry that was still planned would show up
    // here.
    await advanceTime(100_000);
    expect(sendIds(calls)).toHaveLength(4);
    expect(engine.get().selectedQueued579).toMatchObject([
      { text: 'first', refusal: expect.any(String) },
    ]);
  });

  it('count as delivered when the engine already has them', async () => {
    const { engine, calls, page } = await withTwo();
    // With this code a 409 means that an earlier attempt got through. The item must leave the
    // queue instead of being refused.
    const code = 'sendId already belongs to another message';
    calls.sendMessage.mockRejectedValue(new EngineError('', 409, code));
    page.emit(runtime('turn.completed'));
    await settle();
    expect(engine.get().localQueue).toEqual([]);
  });

  it('can be sent immediately by stopping the turn', async () => {
    const { engine, calls } = await withTwo();
    // Only the first attempt to stop the turn fails.
    calls.interrupt579.mockResolvedValueOnce({ ok: false, status: 500 });
    const [, second] = engine.get().selectedQueued579;
    if (!second) throw new Error('nothing waits');
    expect(await engine.steer579(second)).toBe('error');
    // The order has changed, because an item that is put back goes to the front.
    expect(engine.get().selectedQueued579.map((item) => item.text)).toEqual(['second', 'first']);
    calls.sendMessage.mockImplementation(async (_bot, threadId) => ({ ok: true, threadId }));
    // The same item can be steered again, since putting it back has released its claim.
    expect(await engine.steer579(second)).toBe('stop-and-send');
    // The other follow-up stays in the queue, because no event has reported the end of the turn.
    expect(sendIds(calls)).toEqual(['s2']);
    const [first] = engine.get().selectedQueued579;
    expect(first && (await engine.unqueue579(first))).toBe(true);
    expect(engine.get().selectedQueued579).toEqual([]);
  });
});

describe('follow-ups queued in the engine', () => {
  async function withOne() {
    const test = await connectedEngine();
    const file: Attachment = { kind: 'file', name: 'a.txt', path: '/f/a.txt' };
    // A queue id in the response means that the engine itself holds the follow-up.
    const answer = { ok: true, threadId: 'a-main', queued: true, queueId: 'q1' };
    test.calls.sendFollowUp579.mockResolvedValue(answer);
    await test.engine.queueMessage579('later', 's1', [file]);
    const [item] = test.engine.get().selectedQueued579;
    if (!item) throw new Error('nothing waits');
    return { ...test, item };
  }

  it('are updated from the events of the engine', async () => {
    const { engine, page, item } = await withOne();
    // The event leaves out the attachment, which must be carried over from the item already known.
    const queuedMessage = { queueId: 'q1', text: 'later' };
    page.emit({
      type: 'queued',
      queues: { 'a-main': [queuedMessage, { queueId: 'q2', text: 'more' }] },
    });
    expect(engine.get().selectedQueued579).toMatchObject([
      { queueId: 'q1', botId: 'a', attachments: item.attachments },
      { queueId: 'q2' },
    ]);
    // Each event describes the whole state of the queues, so an empty one removes every item.
    page.emit({ type: 'queued', queues: {} });
    expect(engine.get().selectedQueued579).toEqual([]);
  });

  it('do not reappear when they were sent before the response arrived', async () => {
    const { engine, calls, page } = await connectedEngine();
    // The events overtake the response: q1 is queued and sent before the call returns. The late
    // response must not add it again.
    calls.sendFollowUp579.mockImplementation(async () => {
      page.emit(
        { type: 'queued', queues: { 'a-main': [{ queueId: 'q1', text: 'later' }] } },
        { type: 'queued', queues: {} },
      );
      return { ok: true, threadId: 'a-main', queued: true, queueId: 'q1' };
    });
    await engine.queueMessage579('later', 's1');
    expect(engine.get().selectedQueued579).toEqual([]);
  });

  // The columns after the response are the result, the number of items left, the stored knowledge
  // about steering, and the result of a second try. With 405 the item remains until the engine
  // reports that it has left its queue.
  it.each([
    ['the engine accepts it', { ok: true, status: 200, steered: true }, 'steered', 0, true, 'gone'],
    [
      'the engine no longer has it',
      { ok: false, status: 404, error: 'No such queued message' },
      'gone',
      0,
      null,
      'gone',
    ],
    [
      'the engine does not support steering',
      { ok: false, status: 405 },
      'stop-and-send',
      1,
      false,
      'gone',
    ],
    ['the engine reports an error', { ok: false, status: 500 }, 'error', 1, null, 'error'],
  ])(
    'steering a follow-up returns the right result: %s',
    async (_, outcome, result, left, engineSteers579, again) => {
      const { engine, calls, item } = await withOne();
      calls.steerQueued579.mockResolvedValue(outcome);
      expect(await engine.steer579(item)).toBe(result);
      expect(engine.get().selectedQueued579).toHaveLength(left);
      expect(engine.get().engineSteers579).toBe(engineSteers579);
      // After an error the claim is free and the request is repeated. In the other cases the id
      // stays claimed, which gives "gone" without a new request.
      expect(await engine.steer579(item)).toBe(again);
    },
  );

  it.each([
    [200, true, 0],
    // The engine has already sent it.
    [404, false, 0],
    [500, false, 1],
  ])('removing a follow-up with the response %s succeeds: %s', async (status, isRemoved, left) => {
    const { engine, calls, item } = await withOne();
    calls.cancelQueued579.mockResolvedValue({ ok: status === 200, status });
    expect(await engine.unqueue579(item)).toBe(isRemoved);
    expect(engine.get().selectedQueued579).toHaveLength(left);
    // A notice appears exactly when the removal did not succeed, including the 404 that still
    // clears the item from the list.
    expect(engine.get().notice === null).toBe(isRemoved);
  });
});
