import { homedir } from 'node:os';
import type { Workspace } from '../context';
import { localDisk } from '../integrations/computers/localDisk';
import { serverDisk } from '../integrations/computers/serverDisk';
import { withSftp } from '../integrations/computers/serverFiles';
import type { Disk } from '../integrations/computers/sharedFolder';
import { findThreadServer } from '../integrations/computers/workPlace';
import { isComputerOwner } from '../people/access';
import { requireBot } from '../workspaces/bots/bots';
import { toFullPath } from './lentFolders';

/**
 * Returns those of the folders that a guest of the bot could not open, because they don't exist on
 * the owner's computer or cannot be reached there.
 */
export async function findMissingFolders(
  w: Workspace,
  botId: string,
  folders: string[],
): Promise<string[]> {
  const findIn = async (disk: Disk, homeFolder: string) => {
    const places = await Promise.all(
      folders.map((folder) =>
        disk.resolve(toFullPath(folder, homeFolder, disk.paths)).catch(() => null),
      ),
    );
    return folders.filter((_, index) => places[index] === null);
  };
  const server = findThreadServer(w, requireBot(w, botId).threadId);
  if (server) return withSftp(server, w.shutdownSignal, (files) => findIn(serverDisk(files), '.'));
  return isComputerOwner(w) ? findIn(localDisk(homedir()), homedir()) : folders;
}
