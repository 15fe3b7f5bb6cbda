/*
 * Checks how queues from the engine are read and completed, which local follow-up goes out next,
 * and how a steering response is classified. All functions under test work on plain values, so no
 * engine is needed.
 */
import { expect, it } from 'vitest';
import type { QueuedFollowUp } from '../types';
import { keepQueuedAttachments, normalizeEngineQueues } from './engineQueues';
import { nextLocalQueued, steerResultKind } from './followUpQueue';

/**
 * The ampersand in the name shows that the escaped form in a tag is decoded: both q1, which lists
 * the file, and q2, which carries it as a tag, must yield this object.
 */
const file = { kind: 'file' as const, name: 'R&D.pdf', path: '/files/1.pdf' };

it('reads the queued follow-ups of the engine, and skips invalid ones', () => {
  const engineQueues = {
    t1: [
      { queueId: 'q1', text: 'first', why: 'busy', attachments: [file, { kind: 'x' }] },
      { queueId: '', text: 'nameless' },
      'nonsense',
      {
        queueId: 'q2',
        text: 'read this\n\n<attached-file path="/files/1.pdf" name="R&amp;D.pdf" />',
      },
    ],
    t2: [{ text: 'no id' }],
    t3: 'no list',
  };
  // The bot id comes from the callback, not from the entry. Threads t2 and t3 must be absent from
  // the result, not empty.
  const item = { threadId: 't1', botId: 'a', where: 'engine', attachments: [file] };
  expect(normalizeEngineQueues(engineQueues, (id) => (id === 't1' ? 'a' : undefined))).toEqual({
    t1: [
      { ...item, queueId: 'q1', text: 'first', why: 'busy' },
      { ...item, queueId: 'q2', text: 'read this' },
    ],
  });
  expect(normalizeEngineQueues(['list'], () => 'a')).toEqual({});
});

const queued = (queueId: string, threadId = 't1', values: Partial<QueuedFollowUp> = {}) => ({
  queueId,
  text: queueId,
  threadId,
  botId: 'a',
  where: 'local' as const,
  ...values,
});

// q1 regains its attachment and reply id, while q2, which the current queue does not know, stays
// as it is. With nothing to restore, the very same object must come back.
it('keeps attachments that are missing in the queue of the engine', () => {
  const sent = { attachments: [file], replyToId: 'm' };
  const current = { t1: [queued('q1', 't1', sent)] };
  const next = { t1: [queued('q1'), queued('q2')] };
  expect(keepQueuedAttachments(current, next).t1).toEqual([queued('q1', 't1', sent), queued('q2')]);
  expect(keepQueuedAttachments({ t1: [queued('q1')] }, next)).toBe(next);
});

// The columns after the title are the queue, the busy threads, the held queue ids and the expected
// id.
it.each([
  ['the oldest one', [queued('1'), queued('2')], [], [], '1'],
  [
    'none if an earlier one of the thread is on hold',
    [queued('1'), queued('2')],
    [],
    ['1'],
    undefined,
  ],
  [
    'one of another thread if the first thread is on hold',
    [queued('1'), queued('2', 't2')],
    [],
    ['1'],
    '2',
  ],
  ['none if the thread is busy', [queued('1')], ['t1'], [], undefined],
  [
    'the next one if the first was rejected permanently',
    [queued('1', 't1', { refusal: 'no' }), queued('2')],
    [],
    [],
    '2',
  ],
])('selects the next follow-up to send: %s', (_, queue, busy, held, expected) => {
  const next = nextLocalQueued(
    queue,
    (threadId) => (busy as string[]).includes(threadId),
    (item) => (held as string[]).includes(item.queueId),
  );
  expect(next?.queueId).toBe(expected);
});

// The error text separates the two 404 responses, regardless of case. A success that reports
// neither steering nor queueing is an error.
it.each([
  [{ ok: true, status: 200, steered: true as const }, 'steered'],
  [{ ok: true, status: 200, queued: true as const }, 'stop-and-send'],
  [{ ok: false, status: 404, error: 'No Such Queued Message' }, 'gone'],
  [{ ok: false, status: 404, error: 'no route' }, 'stop-and-send'],
  [{ ok: false, status: 500 }, 'error'],
  [{ ok: true, status: 200 }, 'error'],
])('maps the steering response %j to %s', (outcome, kind) => {
  expect(steerResultKind(outcome)).toBe(kind);
});
