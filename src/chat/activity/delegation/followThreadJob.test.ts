/*
 * Drives the polling loop with fake timers and scripted answers, so delays of many seconds pass
 * instantly. Each test queues jobs or failures, advances the clock and counts the requests. Times
 * matter to the millisecond, because the loop's pauses are the behaviour under test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ThreadJob } from '../../../engine/endpoints/threadJob';
import { followThreadJob } from './followThreadJob';
import { job, node, root } from './testJobs';

describe('following a job', () => {
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => vi.useRealTimers());

  const open = job([root, node('a')]);
  const finished = job([root, node('a', { status: 'completed' })]);

  function follow(isActive: boolean, answers: (ThreadJob | null)[]) {
    const stopper = new AbortController();
    const read = vi.fn(async () => {
      // Each request consumes one answer. Both null and an exhausted queue make the request fail.
      const answer = answers.shift();
      if (!answer) throw new Error('unreachable');
      return answer;
    });
    const onChange = vi.fn();
    const isOver = vi.fn();
    followThreadJob({ read, onChange, isActive, signal: stopper.signal }).then(isOver);
    return { read, onChange, isOver, stopper };
  }

  it('polls for changes until all work is finished', async () => {
    const { read, onChange, isOver } = follow(false, [open, open, finished]);
    await vi.advanceTimersByTimeAsync(5000);
    // The first request has no options, so it is answered without a version. Later ones send the
    // version of the last job, which is '2' for two nodes.
    expect(read.mock.calls.map(([asked]: unknown[]) => asked)).toEqual([
      {},
      { wait: 25_000, version: '2' },
      { wait: 25_000, version: '2' },
    ]);
    expect(onChange.mock.lastCall?.[0][0].state).toBe('done');
    expect(isOver).toHaveBeenCalled();
  });

  it('continues while the thread is running, with a pause between requests', async () => {
    const { read } = follow(true, Array(100).fill(finished));
    // Requests start at 0, 1000 and so on up to 9000 ms, which makes ten.
    await vi.advanceTimersByTimeAsync(9500);
    expect(read).toHaveBeenCalledTimes(10);
  });

  it('stops after four failures in a row', async () => {
    const { read, onChange, isOver } = follow(true, [open, null, null, null, null, open]);
    // The failures fall at 1000, 3000, 8000 and 23,000 ms. This stops 1 ms before the fourth one.
    await vi.advanceTimersByTimeAsync(1000 + 2000 + 5000 + 14_999);
    expect(read).toHaveBeenCalledTimes(4);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(read).toHaveBeenCalledTimes(5);
    expect(onChange).toHaveBeenCalledTimes(1);
    expect(isOver).toHaveBeenCalled();
  });

  it('stops at once when it is aborted', async () => {
    const { read, isOver, stopper } = follow(true, [null, open]);
    await vi.advanceTimersByTimeAsync(500);
    stopper.abort();
    // Advancing by zero only lets pending promises settle; the 2000 ms retry delay has not
    // elapsed.
    await vi.advanceTimersByTimeAsync(0);
    expect(isOver).toHaveBeenCalled();
    expect(read).toHaveBeenCalledTimes(1);
  });
});
