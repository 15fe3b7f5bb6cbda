import { expect, it, vi } from 'vitest';
import { setCanDragFolders, zipErrorText } from '../../engine/migration/openZip';
import { ZipError } from '../../engine/migration/zip';
import { openImport } from './openImport';
import type { WorkerRequest, WorkerResponse } from './workerMessages';

class FakeWorker {
  static readonly all: FakeWorker[] = [];
  readonly requests: WorkerRequest[] = [];
  hasEnded = false;
  onmessage?: (event: { data: WorkerResponse }) => void;
  onerror?: () => void;
  constructor() {
    FakeWorker.all.push(this);
  }
  postMessage(message: WorkerRequest) {
    this.requests.push(message);
  }
  terminate() {
    this.hasEnded = true;
  }
  static async next(): Promise<FakeWorker> {
    await vi.waitFor(() => expect(FakeWorker.all[0]?.requests).toHaveLength(2));
    return FakeWorker.all.shift() as FakeWorker;
  }
}

const genericError = /couldn't finish this right now/;
const begin = (signal?: AbortSignal) => {
  vi.stubGlobal('Worker', FakeWorker);
  const progress: number[] = [];
  const onProgress = (messages: number) => progress.push(messages);
  const session = openImport({ text: '{}', platform: 'grok_bot', scope: 'x', signal, onProgress });
  session.catch(() => {});
  return { session, progress };
};

it('passes to the worker whether the device can drag folders', async () => {
  vi.stubGlobal('matchMedia', (query: string) => ({ matches: query === '(hover: none)' }));
  const { session } = begin();
  const worker = await FakeWorker.next();
  expect(worker.requests[0]).toMatchObject({ canDrag: false });
  worker.onerror?.();
  await expect(session).rejects.toThrow(genericError);
  setCanDragFolders(false);
  vi.unstubAllGlobals();
  expect(zipErrorText(new ZipError('archive-too-large'))).not.toContain('folder');
  setCanDragFolders(true);
  expect(zipErrorText(new ZipError('archive-too-large'))).toContain('folder');
});

it('imports in a worker, which reports its progress and errors', async () => {
  const { session, progress } = begin();
  const worker = await FakeWorker.next();
  expect(worker.requests).toMatchObject([{ texts: expect.anything() }, { id: 1, call: 'open' }]);
  worker.onmessage?.({ data: { read: 2000 } });
  worker.onmessage?.({ data: { id: 1, failure: 'This is no export.' } });
  await expect(session).rejects.toThrow('This is no export.');
  expect(progress).toEqual([2000]);
  expect(worker.hasEnded).toBe(true);
});

it.each([
  ['the page is closed', (_: FakeWorker, leaving: AbortController) => leaving.abort()],
  ['the worker fails to run', (worker: FakeWorker) => worker.onerror?.()],
])('rejects and ends the worker when %s', async (_, end) => {
  const leaving = new AbortController();
  const { session } = begin(leaving.signal);
  const worker = await FakeWorker.next();
  end(worker, leaving);
  await expect(session).rejects.toThrow(genericError);
  expect(worker.hasEnded).toBe(true);
});
