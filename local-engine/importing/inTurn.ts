import type { Workspace } from '../context';

const running = new Map<string, Promise<unknown>>();

/** One import after another in each home: a request that comes again waits for the first. */
export async function inTurn<Result>({ accountId }: Workspace, work: () => Promise<Result>) {
  const before = running.get(accountId);
  const mine = (async () => {
    await before?.catch(() => {});
    return work();
  })();
  running.set(accountId, mine);
  try {
    return await mine;
  } finally {
    if (running.get(accountId) === mine) running.delete(accountId);
  }
}
