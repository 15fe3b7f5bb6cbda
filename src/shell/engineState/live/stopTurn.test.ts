// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { Message } from '../../../engine/records/types';
import { connectedEngine, makeMessage, runtime, textDelta } from '../testEngine';

beforeEach(() => {
  // Only these two timers are faked. Dates and promises keep working as usual, so the tests can
  // await the engine.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});

afterEach(() => {
  vi.useRealTimers();
});

/**
 * With patch set to false the message is added even though the thread has not loaded it before.
 */
const createMessageEvent = (message: Message, threadId = 'a-main') =>
  ({ type: 'message', threadId, message, patch: false }) as const;

describe('stopping a turn', () => {
  it.each([
    ['the turn ends before the engine responds', true],
    ['the engine responds before the turn ends', false],
  ])('keeps the text visible the whole time: %s', async (_, endsFirst) => {
    const { engine, calls, page } = await connectedEngine();
    page.emit(runtime('turn.started'), textDelta('Half an ans'));
    const shown = () => {
      const { selectedStream, selectedStoppedSeq65 } = engine.get();
      return [...selectedStream, ...selectedStoppedSeq65].map((part) => part.text);
    };
    // Records the shown texts at every state change from here on. Each entry must hold exactly one
    // text: none would be a flicker, two a duplicate.
    const seen: string[][] = [];
    engine.subscribe(() => seen.push(shown()));
    // The last piece 'wer' is still buffered when the turn ends, so the end has to apply it before
    // the drafts are cleared.
    const end = () => page.emit(textDelta('wer'), runtime('turn.completed', { turnId: 't1' }));
    // Ending the turn inside the request clears the drafts before stopTurn586 gets its response.
    // The text then survives only because the thread was marked as stopping beforehand.
    calls.interrupt579.mockImplementation(async () => {
      if (endsFirst) end();
      return { ok: true, status: 200 };
    });
    expect(await engine.stopTurn586()).toBe(true);
    if (!endsFirst) end();
    expect(shown()).toEqual(['Half an answer']);
    expect(seen.filter((texts) => texts.length !== 1)).toEqual([]);

    // 'Done' does not begin like the stopped text, so only the shared turn t1 links the two.
    page.emit(createMessageEvent(makeMessage('m9', 9, { text: 'Done', turnId: 't1' })));
    expect(shown()).toEqual([]);
  });

  // Nothing calls stopTurn586 here, so the status 'cancelled' alone has to cause the saving.
  it('keeps the text when another device stops the turn', async () => {
    const { engine, page } = await connectedEngine();
    page.emit(runtime('turn.started'), textDelta('Half'));
    page.emit(runtime('turn.completed', { turnId: 't1', status: 'cancelled' }));
    expect(engine.get().selectedStoppedSeq65.map(({ text }) => text)).toEqual(['Half']);
  });

  it('shows earlier stopped answers once, and offers to continue only the last one', async () => {
    const { engine, calls } = await connectedEngine();
    const messages = [makeMessage('m1', 1), makeMessage('m2', 3)];
    // The last message is m2. The answer after m1 therefore counts as continued, and the one after
    // m2 does not.
    const stopped = [
      { turnId: 't1', text: 'Half', at: 2, afterId: 'm1' },
      { turnId: 't2', text: 'A third', at: 4, afterId: 'm2' },
    ];
    const page = { messages, stopped, hasMore: false, activeLeafId: 'm2' };
    calls.getThread.mockResolvedValue(page);
    await engine.loadThread('a', 'a-main');
    // The second load brings the same turns t1 and t2 again, and they must not be added twice.
    await engine.loadThread('a', 'a-main');
    expect(engine.get().selectedStoppedSeq65).toMatchObject([
      { text: 'Half', isContinued: true },
      { text: 'A third', isContinued: false },
    ]);
  });

  it('shows a notice when stopping fails, and stores no partial answer', async () => {
    const { engine, calls, page } = await connectedEngine();
    page.emit(runtime('turn.started'), textDelta('Half'));
    // A rejected request counts as a failed stop. The turn has not ended, so its draft is still
    // there and nothing needs saving.
    calls.interrupt579.mockRejectedValue(new Error('no connection'));
    expect(await engine.stopTurn586()).toBe(false);
    expect(engine.get().notice).toBe("Couldn't stop the answer. Try again.");
    expect(engine.get().stoppedPartials).toEqual([]);
  });
});
