/*
 * Checks how the working time of an answer and of a group of steps is measured, and how it is
 * formatted. Each case builds a short message list with small timestamps, so the expected values
 * can be worked out by hand. The cases rely on makeMessage creating bot messages of kind 'text'
 * unless told otherwise.
 */
import { describe, expect, it } from 'vitest';
import type { Message } from '../../../engine/records/types';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { formatDuration, getStepsDuration, messageWorkedMs, turnDurations } from './durations';

const user = (id: string, at: number) => makeMessage(id, at, { role: 'user' });
const ofTurn = (turnId: string, id: string, at: number, values: Partial<Message> = {}) =>
  makeMessage(id, at, { turnId, ...values });
/**
 * Marks the message that ends its turn; turnDurations records a time just for such messages.
 */
const last = { turnTerminal: true } as const;

describe('the duration of an answer', () => {
  it.each<[string, Message[], Record<string, number>]>([
    ['from the question to the answer', [user('q', 10), ofTurn('t', 'a', 100, last)], { a: 90 }],
    [
      'from the question to the end of the turn',
      [user('q', 10), ofTurn('t', 'a', 100, { ...last, turnCompletedAt: 130 })],
      { a: 120 },
    ],
    [
      'from the first message of the turn if there is no question',
      [ofTurn('t', 's', 50, { kind: 'activity' }), ofTurn('t', 'a', 100, last)],
      { a: 50 },
    ],
    [
      'without the time spent waiting for a decision',
      [
        user('q', 10),
        ofTurn('t1', 'card', 20, last),
        ofTurn('t2', 's', 5000, { kind: 'activity' }),
        ofTurn('t2', 'a', 5030, last),
        ofTurn('t3', 'b', 9000, last),
      ],
      { card: 10, a: 30 },
    ],
    ['not before the turn has ended', [user('q', 10), ofTurn('t', 'a', 100)], {}],
  ])('is measured correctly: %s', (_name, messages, durations) => {
    // The whole map is compared, so an answer without a measurable time must be absent. In the
    // approval case the question is used up when t1 ends, so `a` counts from 5000 and gets 30. `b`
    // is the first message of t3 and has no question, so it gets no entry.
    expect(Object.fromEntries(turnDurations(messages))).toEqual(durations);
  });

  it('comes from the digest first, and from the running turn last', () => {
    // The known time is 0 on purpose: it must be returned as it is and not be mistaken for a
    // missing one.
    const known = new Map([['a', 0]]);
    const digest = { durationMs: 7, tools: [] };
    expect(messageWorkedMs(makeMessage('a', 50, { digest }), known, 10)).toBe(7);
    expect(messageWorkedMs(makeMessage('a', 50, last), known, 10)).toBe(0);
    // `b` is not in the map, so its time is 50 - 10, counted from the start of the running turn.
    expect(messageWorkedMs(makeMessage('b', 50, last), known, 10)).toBe(40);
    expect(messageWorkedMs(makeMessage('b', 50, last), known, undefined)).toBeUndefined();
    // Without a mark that the turn has ended there is no time, even though the start is known.
    expect(messageWorkedMs(makeMessage('b', 50), known, 10)).toBeUndefined();
  });

  it('starts for a group of steps at the question, or else at the first step', () => {
    const steps = [ofTurn('t', 's1', 100), ofTurn('t', 's2', 300)];
    // The user's message counts as the start although it has no turn id: 300 - 20.
    expect(getStepsDuration([user('q', 20), ...steps], steps)).toBe(280);
    // The message before belongs to another turn, so the time starts at the first step: 300 - 100.
    expect(getStepsDuration([ofTurn('old', 'a', 20), ...steps], steps)).toBe(200);
  });

  it.each([
    [59_499, '59s', '59с'],
    [59_500, '1m 0s', '1м 0с'],
    [125_000, '2m 5s', '2м 5с'],
    [3_600_000, '1h 0m', '1ч 0м'],
    [-5, '0s', '0с'],
  ])('is formatted in both languages: %d ms', (ms, english, russian) => {
    // Rounding comes before the split into units, so 59,500 ms becomes 60 seconds and then "1m
    // 0s", never "60s".
    expect([formatDuration(ms), formatDuration(ms, true)]).toEqual([english, russian]);
  });
});
