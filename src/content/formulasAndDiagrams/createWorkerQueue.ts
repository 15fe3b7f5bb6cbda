export type WorkerResponse<Result> = { result: Result } | { error: string };

/** Handles the jobs of a worker queue. Call this inside the worker. */
export function serveWorkerQueue<Job, Result>(
  processJob: (job: Job) => Result | Promise<Result>,
): void {
  const respond = (message: WorkerResponse<Result> | 'ready') => postMessage(message);
  addEventListener('message', async ({ data }: MessageEvent<Job>) => {
    try {
      respond({ result: await processJob(data) });
    } catch (error) {
      respond({ error: String(error) });
    }
  });
  respond('ready');
}

/** Thrown if the worker's script could not be loaded. A retry may succeed. */
export class WorkerLoadError extends Error {}

/**
 * Waits until the worker's script has loaded. There is no timeout, because the connection may be
 * slow.
 */
function waitUntilReady(worker: Worker): Promise<Worker> {
  return new Promise((resolve, reject) => {
    worker.onmessage = () => resolve(worker);
    worker.onerror = () => reject(new WorkerLoadError('The worker did not load.'));
  });
}

/**
 * Runs jobs in a worker, one after another. A job that exceeds the timeout fails and its worker
 * is terminated. The next job starts a new worker.
 */
export function createWorkerQueue<Job, Result>(startWorker: () => Worker, timeoutMs: number) {
  let worker: Promise<Worker> | undefined;
  let previousJob: Promise<unknown> = Promise.resolve();

  async function run(job: Job): Promise<Result> {
    worker ??= waitUntilReady(startWorker());
    const current = await worker.catch((error) => {
      worker = undefined;
      throw error;
    });
    return new Promise((resolve, reject) => {
      const stop = (reason: string) => {
        clearTimeout(timer);
        current.terminate();
        worker = undefined;
        reject(new Error(reason));
      };
      const timer = setTimeout(() => stop('This takes too long.'), timeoutMs);
      current.onerror = () => stop('The worker has failed.');
      current.onmessage = ({ data }: MessageEvent<WorkerResponse<Result>>) => {
        clearTimeout(timer);
        if ('result' in data) resolve(data.result);
        else reject(new Error(data.error));
      };
      current.postMessage(job);
    });
  }

  return (job: Job): Promise<Result> => {
    const result = previousJob.then(() => run(job));
    previousJob = result.catch(() => undefined);
    return result;
  };
}
