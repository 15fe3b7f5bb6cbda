/*
 * Tests the worker queue with a fake worker that answers in microtasks and fake timers that
 * control the timeout. The static fields count started workers and decide whether the next one
 * loads, so they are reset before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { createWorkerQueue, WorkerLoadError } from './createWorkerQueue';

/**
 * Returns each job in upper case, never responds to the job "stuck", and loads unless the test
 * prevents it.
 */
class FakeWorker {
  static started = 0;
  static canLoad = true;
  onmessage: ((event: { data: unknown }) => void) | null = null;
  onerror: (() => void) | null = null;
  private isEnded = false;

  constructor() {
    FakeWorker.started++;
    const { canLoad } = FakeWorker;
    // Responds later, because the queue sets its handlers only after the constructor has returned.
    queueMicrotask(() => (canLoad ? this.onmessage?.({ data: 'ready' }) : this.onerror?.()));
  }
  postMessage(job: string) {
    // Makes a test fail if the queue sends a job to a worker it has already terminated.
    if (this.isEnded) throw new Error('This worker has ended.');
    if (job === 'stuck') return;
    const data = job === 'bad' ? { error: 'bad job' } : { result: job.toUpperCase() };
    queueMicrotask(() => this.onmessage?.({ data }));
  }
  terminate() {
    this.isEnded = true;
  }
}

const createQueue = () =>
  createWorkerQueue<string, string>(() => new FakeWorker() as unknown as Worker, 1000);

beforeEach(() => {
  FakeWorker.started = 0;
  FakeWorker.canLoad = true;
  vi.useFakeTimers();
});

it('ends only the job that takes too long', async () => {
  const ask = createQueue();
  const answers = Promise.allSettled(['a', 'bad', 'stuck', 'b'].map(ask));
  await vi.advanceTimersByTimeAsync(1000);
  expect((await answers).map((answer) => 'value' in answer && answer.value)).toEqual([
    'A',
    false,
    false,
    'B',
  ]);
  // The reported error of "bad" leaves the first worker running. The timeout of "stuck" ends it,
  // so "b" needs a second one.
  expect(FakeWorker.started).toBe(2);
});

it('loads the worker again after a failed start', async () => {
  const ask = createQueue();
  FakeWorker.canLoad = false;
  // A failed start must not be remembered, or the next job would fail with it.
  await expect(ask('a')).rejects.toThrow(WorkerLoadError);
  FakeWorker.canLoad = true;
  expect(await ask('a')).toBe('A');
});
