/*
 * Checks how streamed events turn into live state: tool steps, draft answers and reasoning, and
 * when a stopped answer is still shown. Most cases send a list of small events through `run` and
 * look at the entry of thread `t`. The clock is fixed at 500 and the events start at 100, so an
 * expected time shows which of the two was used.
 */
import { describe, expect, it } from 'vitest';
import type { RuntimeEvent } from '../../../engine/records/types';
import { emptyCore } from '../context';
import { makeMessage } from '../testEngine';
import { applyRuntimeEvent, type LiveState } from './runtimeEvents';
import { stoppedPartialMessage } from './saveStoppedAnswers';
import { isPartialNotDuplicated } from './stoppedAnswers';
import { appendReasoning, reasoningSeconds } from './updateReasoning';

/**
 * Later values win, so a case names only the fields that matter to it.
 */
const event = (type: string, values: Partial<RuntimeEvent> = {}): RuntimeEvent => ({
  eventId: 'e',
  type,
  threadId: 't',
  startedAt: 100,
  ...values,
});
/**
 * The shared `itemId` makes a start and an end refer to the same step.
 */
const tool = (type: string, values: Partial<RuntimeEvent> = {}) =>
  event(type, { itemType: 'mcpToolCall', itemId: 'step', ...values });
/**
 * The turn is the same for every answer, so two drafts differ only by `itemId`.
 */
const answer = (delta: string, itemId: string) =>
  event('content.delta', { streamKind: 'assistant_text', delta, itemId, turnId: 'turn' });

/**
 * Each event sees the state that the earlier ones left. `applyRuntimeEvent` returns only changes,
 * which is why they are spread over the previous state.
 */
function run(...events: RuntimeEvent[]): LiveState {
  let live: LiveState = emptyCore;
  for (const next of events) live = { ...live, ...applyRuntimeEvent(live, next, 500) };
  return live;
}

describe('tool steps', () => {
  // A completed or failed step ends at the clock time 500 unless the event brings its own
  // `endedAt`, such as 300. A step cut off by the end of the turn gets 100, the start time in the
  // events. One that had already succeeded keeps its status and its 500.
  it.each([
    ['started', [tool('item.started')], 'running', undefined],
    ['completed', [tool('item.completed')], 'success', 500],
    ['completed with an error', [tool('item.completed', { status: 'error' })], 'error', 500],
    ['failed', [tool('item.failed', { endedAt: 300 })], 'error', 300],
    ['cancelled', [tool('item.canceled')], 'cancelled', 500],
    [
      'still running at the end of the turn',
      [tool('item.started'), event('turn.completed')],
      'cancelled',
      100,
    ],
    [
      'completed before the end of the turn',
      [tool('item.completed'), event('turn.completed')],
      'success',
      500,
    ],
  ])('have the right status and end time: %s', (_, events, status, endedAt) => {
    const [step] = run(...events).toolStepsByThread.t ?? [];
    expect(step?.status).toBe(status);
    expect(step?.endedAt).toBe(endedAt);
  });

  it('keep their order and title, and only the last twenty remain', () => {
    // Steps s0 to s20 are one too many, so s0 drops out and s1 becomes the first.
    const starts = Array.from({ length: 21 }, (_, at) =>
      tool('item.started', { itemId: `s${at}`, title: `Step ${at}` }),
    );
    // The completing event carries no title. Finding `Step 1` still in first place shows that the
    // step was updated where it stood and not added again.
    const steps = run(...starts, tool('item.completed', { itemId: 's1' })).toolStepsByThread.t;
    expect(steps).toHaveLength(20);
    expect(steps?.[0]).toMatchObject({ id: 's1', title: 'Step 1', status: 'success' });
  });
});

describe('draft answers', () => {
  it('grow with each delta, and a new draft replaces an unfinished one', () => {
    // The first two deltas make `ab` for item 1. That draft is unfinished when item 2 begins, so
    // only `c` is left.
    const live = run(answer('a', '1'), answer('b', '1'), answer('c', '2'));
    expect(live.streamsSeq70.t?.map((draft) => draft.text)).toEqual(['c']);
  });

  it('do not change after they are complete', () => {
    // The full text `abc` replaces the streamed `a`, and the late `more` is ignored. Being
    // complete, this draft also stays when item 2 begins.
    const done = event('item.completed', { itemType: 'assistant_text', itemId: '1', text: 'abc' });
    const live = run(answer('a', '1'), done, answer('more', '1'), answer('next', '2'));
    expect(live.streamsSeq70.t?.map((draft) => draft.text)).toEqual(['abc', 'next']);
  });

  // For `runtime.error` the terminal flag decides: with it the turn ends, without it the draft
  // stays and the thread remains busy.
  it.each([
    ['turn.completed', undefined, true],
    ['session.exited', undefined, true],
    ['runtime.error', true, true],
    ['runtime.error', undefined, false],
    ['item.completed', undefined, false],
  ] as const)('are removed after %s (terminal %s): %s', (type, terminal, ends) => {
    const live = run(event('turn.started'), answer('a', '1'), event(type, { terminal }));
    // The busy entry is set to false at the end, whereas the draft and the activity are removed
    // from their maps.
    expect(live.liveBusySeq70.t).toBe(!ends);
    expect(live.streamsSeq70.t === undefined).toBe(ends);
    expect(live.liveActivityByThread.t === undefined).toBe(ends);
  });
});

describe('reasoning', () => {
  const thought = (delta: string, values: Partial<RuntimeEvent> = {}) =>
    event('content.delta', { streamKind: 'reasoning_text', delta, ...values });

  it('ends when the answer begins', () => {
    const live = run(thought('hm', { turnId: 'turn' }), answer('a', '1'));
    // The key joins thread and turn, with `live` in place of a missing turn. Both times are 500,
    // so they come from the clock and not from the event.
    expect(live.reasoningStore['t::turn']).toEqual({ text: 'hm', startedAt: 500, endedAt: 500 });
    expect(run(thought('hm')).reasoningStore['t::live']?.text).toBe('hm');
  });

  it('keeps the last 60 turns and 40,000 characters of each', () => {
    let store = appendReasoning({}, 't', '0', 'x'.repeat(50_000), 1);
    // Of 50,000 characters 40,000 remain; the letters are all alike, so this does not show which
    // end is cut.
    expect(store['t::0']?.text).toHaveLength(40_000);
    // Turns 1 to 60 come on top of turn 0. That makes 61, and the oldest entry is the one that
    // goes.
    for (let turn = 1; turn <= 60; turn += 1)
      store = appendReasoning(store, 't', `${turn}`, 'x', 1);
    expect(Object.keys(store)).toHaveLength(60);
    expect(store['t::0']).toBeUndefined();
  });

  // With a start at 0, 10,400 ms gives 10 and 200 ms still gives 1, not 0. Without an end, the
  // current time of 3000 counts, which gives 3.
  it.each([
    [10_400, 10],
    [200, 1],
    [undefined, 3],
  ])('an end at %s ms is shown as a duration of %s s', (endedAt, seconds) => {
    expect(reasoningSeconds({ text: '', startedAt: 0, endedAt }, 3000)).toBe(seconds);
  });
});

describe('a stopped answer', () => {
  const draft = (text: string, turnId?: string) => ({ key: text, text, turnId, done: false });

  it('contains the text that was written before the stop', () => {
    // The empty draft leaves no gap, the others are joined by a blank line, and the space after
    // `two` is trimmed. The turn comes from the last draft, as the first has none. The 36 appears
    // in the id as 10, which is 36 written in base 36.
    const partial = stoppedPartialMessage('t', [draft('One'), draft(''), draft('two ', 'x')], 36);
    expect(partial).toMatchObject({ id: 'stopped-seq65-10', text: 'One\n\ntwo', turnId: 'x' });
    expect(stoppedPartialMessage('t', [draft(' [Digest] failed')], 1)).toBeNull();
  });

  it.each([
    ['an answer of the same turn', { turnId: 'x', text: 'else' }, false],
    ['an answer that starts with the same text', { text: 'One two three' }, false],
    ['an answer of another turn', { turnId: 'y', text: 'else' }, true],
    ['a tool step of the same turn', { turnId: 'x', kind: 'activity' }, true],
  ])('is shown unless it repeats another message: %s', (_, values, isShown) => {
    // `afterId` marks the place of the stop: only messages behind `last` can repeat this answer.
    const partial = {
      id: 's',
      threadId: 't',
      turnId: 'x',
      text: 'One two',
      at: 1,
      afterId: 'last',
    };
    // These messages are older than the stopped answer, so they cannot be its complete version.
    const messages = [makeMessage('m', 1, values), makeMessage('last', 2, { role: 'user' })];
    expect(isPartialNotDuplicated(partial, messages)).toBe(true);
    // Reversing puts `m` behind `last`, so now its turn, text and kind count. A matching turn or a
    // text that begins with `One two` hides the partial, but an activity of the same turn does
    // not.
    expect(isPartialNotDuplicated(partial, messages.toReversed())).toBe(isShown);
  });
});
