import type { Workspace } from '../context';

const running = new Map<string, Promise<unknown>>();

/**
 * Runs the imports of a workspace one after another. A repeated request waits for the first one.
 */
export async function withImportLock<Result>(
  { accountId }: Workspace,
  work: () => Promise<Result>,
) {
  const previous = running.get(accountId);
  const current = (async () => {
    await previous?.catch(() => {});
    return work();
  })();
  running.set(accountId, current);
  try {
    return await current;
  } finally {
    if (running.get(accountId) === current) running.delete(accountId);
  }
}
