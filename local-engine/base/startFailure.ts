import { asTemporaryError } from './database/databaseErrors';

/** Why the engine cannot start, in a message that also says what to do. */
export class StartFailure extends Error {}

const errorCodeOf = (error: unknown) => (error as NodeJS.ErrnoException | null)?.code ?? '';

/** Returns the message for a known problem with the data folder, and any other error unchanged. */
export function asStartFailure(error: unknown, folder: string): unknown {
  const code = errorCodeOf(error);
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
  const trouble = asTemporaryError(error)?.code;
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
