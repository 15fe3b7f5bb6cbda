import type { Workspace } from '../context';

/** By the database, because an import never ends if its engine closes. */
const imports = new WeakMap<Workspace['db'], Map<string, Promise<unknown>>>();

/**
 * Runs the imports and restores of a workspace one after another. A repeated request waits for the
 * first one.
 */
export async function withImportLock<Result>(
  { db, accountId }: Workspace,
  work: () => Promise<Result>,
) {
  const running = imports.get(db) ?? new Map<string, Promise<unknown>>();
  imports.set(db, running);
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
