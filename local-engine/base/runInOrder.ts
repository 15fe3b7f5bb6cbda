/** The last job of each kind. */
const queues = new Map<string, Promise<unknown>>();

/** Runs jobs with the same key one after the other, also if one of them fails. */
export function runInOrder<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
  const job = (queues.get(key) ?? Promise.resolve()).then(work);
  const settled = job.then(
    () => {},
    () => {},
  );
  queues.set(key, settled);
  settled.then(() => queues.get(key) === settled && queues.delete(key));
  return job;
}
