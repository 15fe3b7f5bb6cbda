import { passingTrouble } from './database/trouble';

/** Why the engine cannot start, in a sentence that also says what to do. */
export class StartFailure extends Error {}

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException | null)?.code ?? '';

/** Finds the sentence for what went wrong while the data folder was opened. */
export function asStartFailure(error: unknown, folder: string): unknown {
  const code = codeOf(error);
  if (/^SQLITE_(CORRUPT|NOTADB)/.test(code)) {
    return new StartFailure(
      `The database in ${folder} is damaged. Put back your last copy of this folder; or move the folder away, start Tolva and restore a backup under “Settings, Backup”.`,
    );
  }
  if (/^(EACCES|EPERM|EROFS|SQLITE_READONLY|SQLITE_CANTOPEN)/.test(code)) {
    return new StartFailure(
      `Tolva cannot write into its data folder ${folder}. Give your user the right to do so, or name another folder with TOLVA_DATA.`,
    );
  }
  const trouble = passingTrouble(error)?.code;
  if (trouble === 'disk_full') {
    return new StartFailure(
      'The disk is full, and Tolva has to write something before it can start. Make room and start it again.',
    );
  }
  if (trouble === 'data_locked') {
    return new StartFailure(
      `Another program holds the database in ${folder} locked. End it and start Tolva again.`,
    );
  }
  return error;
}
