import type { BotFolder } from '../../../engine/endpoints/folders';
import type { Thread } from '../../../engine/records/types';

/**
 * Groups threads by folder. Threads whose folder no longer exists count as threads without a
 * folder.
 */
export function groupByFolder(
  threads: Thread[],
  folders: BotFolder[],
): { inside: Map<string, Thread[]>; loose: Thread[] } {
  const inside = new Map(folders.map(({ id }) => [id, [] as Thread[]]));
  const loose = threads.filter((thread) => {
    const folder = inside.get(thread.projectId ?? '');
    folder?.push(thread);
    return !folder;
  });
  return { inside, loose };
}
