import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { StartFailure } from './startFailure';

/** What a start leaves behind that ended before its database was complete. */
const beginnings = /^(lock|tolva\.db(-(journal|wal|shm|space))?)$/;
/** What systems put into folders and onto disks by themselves. */
const systemFiles =
  /^(lost\+found|\._.*|\.(DS_Store|localized|apdisk|Trashes|Trash-\d+|fseventsd|Spotlight-V100|TemporaryItems|DocumentRevisions-V100|directory)|Thumbs\.db|desktop\.ini|\$RECYCLE\.BIN|System Volume Information|@eaDir)$/i;

const MAX_NAMES = 3;

export const hasDatabase = (folder: string): boolean =>
  (statSync(join(folder, 'tolva.db'), { throwIfNoEntry: false })?.size ?? 0) > 0;

/**
 * Throws if a new workspace would begin in a folder that holds anything else. Clean-ups delete what
 * the database does not know: there, the files of somebody else, or all those of a workspace that
 * has lost its database.
 */
export function requireEmptyIfNew(folder: string, isNew: () => boolean): void {
  const names = readdirSync(folder).filter(
    (name) => !beginnings.test(name) && !systemFiles.test(name),
  );
  // Asked after the folder was read: another start may be creating its database and files.
  if (names.length === 0 || !isNew()) return;
  const more = names.length > MAX_NAMES ? ` and ${names.length - MAX_NAMES} more` : '';
  throw new StartFailure(
    `The folder ${folder} has no database of Tolva, but holds other files: ${names.slice(0, MAX_NAMES).join(', ')}${more}. If it is your workspace, put its file tolva.db back there. For a new workspace, set TOLVA_DATA to an empty folder, or move everything in this one to another place.`,
  );
}
