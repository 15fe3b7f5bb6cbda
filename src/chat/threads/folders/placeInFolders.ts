import type { BotFolder } from '../../../engine/endpoints/folders';
import type { Thread } from '../../../engine/records/types';

/** The threads of each folder. One whose folder is gone is in none. */
export function placeInFolders(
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
