/*
 * Checks the plain functions behind the turn views: measuring and formatting working time,
 * classifying and labelling messages between bots, and rendering inline emphasis. The functions
 * are called directly with small message lists, and emphasis is turned into static markup, so no
 * browser document is needed. The timestamps are small numbers whose differences give the expected
 * values.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { describe, expect, it } from 'vitest';
import type { Message } from '../../../engine/records/types';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { formatDuration, messageWorkedMs, turnDurations } from './durations';
import { getStepsDuration } from './getStepsDuration';
import { handoffDirection } from './handoffDirection';
import { firstLinePreview, handoffStateLabel, roomResultPreview } from './handoffLabels';
import { renderInlineEmphasis } from './renderInlineEmphasis';

const user = (id: string, at: number) => makeMessage(id, at, { role: 'user' });
/**
 * `values` is spread last, so a case can override the turn id as well.
 */
const ofTurn = (turnId: string, id: string, at: number, values: Partial<Message> = {}) =>
  makeMessage(id, at, { turnId, ...values });
/**
 * The flag that closes a turn. Leaving it out makes the answer count as unfinished.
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
    // Comparing whole objects also proves which ids have no entry. After the approval card ends
    // t1, the question no longer applies: `card` gets 20 - 10, `a` gets 5030 - 5000, and `b` is
    // left out because its turn has neither a question nor an earlier message.
    expect(Object.fromEntries(turnDurations(messages))).toEqual(durations);
  });

  it('comes from the digest first, and from the running turn last', () => {
    // A stored time of 0 is a valid result, which a check for truthiness would skip.
    const known = new Map([['a', 0]]);
    const digest = { durationMs: 7, tools: [] };
    // The digest's 7 wins over the stored 0 and over the 40 that the turn's start would give.
    expect(messageWorkedMs(makeMessage('a', 50, { digest }), known, 10)).toBe(7);
    expect(messageWorkedMs(makeMessage('a', 50, last), known, 10)).toBe(0);
    expect(messageWorkedMs(makeMessage('b', 50, last), known, 10)).toBe(40);
    // With neither a stored time nor a start there is nothing to measure, so the result is
    // undefined and not 0.
    expect(messageWorkedMs(makeMessage('b', 50, last), known, undefined)).toBeUndefined();
    // The start is known, but the message does not end its turn.
    expect(messageWorkedMs(makeMessage('b', 50), known, 10)).toBeUndefined();
  });

  it('starts for a group of steps at the question, or else at the first step', () => {
    const steps = [ofTurn('t', 's1', 100), ofTurn('t', 's2', 300)];
    // The question directly before the first step sets the start, so the 80 ms until that step
    // count too.
    expect(getStepsDuration([user('q', 20), ...steps], steps)).toBe(280);
    // The bot message before has the turn id 'old', so its time is ignored and the steps count
    // from 100 to 300.
    expect(getStepsDuration([ofTurn('old', 'a', 20), ...steps], steps)).toBe(200);
  });

  // The cases lie at the edges: 59,499 ms rounds down to 59 seconds and 59,500 ms up to a full
  // minute, from one hour on the seconds are dropped, and a negative time is raised to 0.
  it.each([
    [59_499, '59s', '59с'],
    [59_500, '1m 0s', '1м 0с'],
    [125_000, '2m 5s', '2м 5с'],
    [3_600_000, '1h 0m', '1ч 0м'],
    [-5, '0s', '0с'],
  ])('is formatted in both languages: %d ms', (ms, english, russian) => {
    expect([formatDuration(ms), formatDuration(ms, true)]).toEqual([english, russian]);
  });
});

describe('messages between bots', () => {
  const threadRef = { botId: 'b', threadId: 't', title: 'Flats' };
  const comm = { groupId: 'g', withBotId: 'b', withName: 'Nora' };
  const handoff = { id: 'h', state: 'working' } as const;

  // The order of the checks matters: a digest gives null whatever else it carries, and a result
  // phase makes a reply even beside a handoff. The tool's name decides just when there is neither
  // a room request nor a handoff, and its opening phrase must end at a word boundary, which "Sent
  // tomorrow" does not.
  it.each<[Partial<Message>, 'sent' | 'replied' | null]>([
    [{ threadRef, handoff }, 'sent'],
    [{ threadRef, roomRequest: { id: 'r', phase: 'request' } }, 'sent'],
    [{ threadRef, handoff, roomRequest: { id: 'r', phase: 'result' } }, 'replied'],
    [{ comm, tool: { name: 'Sent directly to Nora' } }, 'sent'],
    [{ comm, tool: { name: 'Передано: Нора' } }, 'sent'],
    [{ comm, tool: { name: 'Sent tomorrow' } }, null],
    [{ comm }, null],
    [{ handoff }, null],
    [{ threadRef, handoff, kind: 'digest' }, null],
  ])('recognizes the direction of %j: %s', (values, direction) => {
    expect(handoffDirection(makeMessage('m', 1, values))).toBe(direction);
  });

  it('shows what a task is waiting for', () => {
    const waiting = { id: 'h', state: 'waiting' } as const;
    expect(handoffStateLabel(waiting)).toBe('Waiting for you');
    // Only a `waitingOn` of kind 'bot' changes the label to the teammate.
    expect(handoffStateLabel({ ...waiting, waitingOn: { kind: 'bot' } })).toBe(
      'Waiting for teammate',
    );
    // The reason is added to the label; without `why` a general error text is used.
    expect(handoffStateLabel({ id: 'h', state: 'failed', why: 'no key' })).toBe('Failed: no key');
  });

  it.each([
    ['one line', { preview: 'one line' }],
    [' first \n\n second ', { preview: 'first', more: 'second' }],
    ['x'.repeat(200), { preview: `${'x'.repeat(139)}…`, more: 'x'.repeat(200) }],
    [' ', null],
  ])('previews the result %j', (output, preview) => {
    const roomRequest = { id: 'r', phase: 'result' } as const;
    const message = makeMessage('m', 1, { roomRequest, tool: { name: '', output } });
    // `more` holds the other lines if the first fits, but the whole output if the first had to be
    // cut, so that no text is lost.
    expect(roomResultPreview(message)).toEqual(preview);
  });

  it('previews a reply without its formatting', () => {
    // The heading mark, the stars and the backticks go, and the second line of text is left out.
    expect(firstLinePreview('\n## The **old** `orchard`\nmore')).toBe('The old orchard');
  });

  it('renders only bold text and code, and escapes HTML', () => {
    const html = renderToStaticMarkup(renderInlineEmphasis('**a** __b__ `c**` <i>*d* 2 ** 3'));
    // The stars inside the backticks stay because the code is matched as a whole, and "2 ** 3" has
    // no closing pair.
    expect(html).toBe('<strong>a</strong> <strong>b</strong> <code>c**</code> &lt;i&gt;*d* 2 ** 3');
  });
});
