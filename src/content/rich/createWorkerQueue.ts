export type WorkerAnswer<Result> = { result: Result } | { error: string };

/** Serves a queue from inside the worker. */
export function answerQueue<Job, Result>(work: (job: Job) => Result | Promise<Result>): void {
  const answer = (message: WorkerAnswer<Result> | 'ready') => postMessage(message);
  addEventListener('message', async ({ data }: MessageEvent<Job>) => {
    try {
      answer({ result: await work(data) });
    } catch (error) {
      answer({ error: String(error) });
    }
  });
  answer('ready');
}

/** The worker could not be fetched; the same job may well succeed later. */
export class WorkerLoadError extends Error {}

/** Waits until a worker has loaded, however slow the connection is. */
function whenReady(worker: Worker): Promise<Worker> {
  return new Promise((resolve, reject) => {
    worker.onmessage = () => resolve(worker);
    worker.onerror = () => reject(new WorkerLoadError('The worker did not load.'));
  });
}

/**
 * Hands jobs to a worker, one after another. A job that takes longer than allowed ends with its
 * worker, and the next one gets a new worker.
 */
export function createWorkerQueue<Job, Result>(start: () => Worker, longestTime: number) {
  let worker: Promise<Worker> | undefined;
  let last: Promise<unknown> = Promise.resolve();

  async function run(job: Job): Promise<Result> {
    worker ??= whenReady(start());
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
      const timer = setTimeout(() => stop('This takes too long.'), longestTime);
      current.onerror = () => stop('The worker has failed.');
      current.onmessage = ({ data }: MessageEvent<WorkerAnswer<Result>>) => {
        clearTimeout(timer);
        if ('result' in data) resolve(data.result);
        else reject(new Error(data.error));
      };
      current.postMessage(job);
    });
  }

  return (job: Job): Promise<Result> => {
    const result = last.then(() => run(job));
    last = result.catch(() => undefined);
    return result;
  };
}
