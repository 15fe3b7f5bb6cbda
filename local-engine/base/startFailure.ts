/*
 * Turns errors about the data folder or its database into a StartFailure that tells the user what
 * to do. The checks go from precise to general: known codes, then what asTemporaryError
 * recognises, then other system errors. What fits none comes back as it was, so a caller can get
 * either kind.
 */
import { asTemporaryError, isSystemError } from './database/databaseErrors';

/** Why the engine cannot start, in a message that also says what to do. */
export class StartFailure extends Error {}

/**
 * `?.` is for a thrown null or undefined, which has no `code` to read.
 */
const errorCodeOf = (error: unknown) => (error as NodeJS.ErrnoException | null)?.code ?? '';

/** Returns the message for a known problem with the data folder, and any other error unchanged. */
export function asStartFailure(error: unknown, folder: string): unknown {
  const code = errorCodeOf(error);
  // Matching only the start also covers SQLite's extended codes, such as SQLITE_CORRUPT_VTAB.
  if (/^SQLITE_(CORRUPT|NOTADB)/.test(code)) {
    return new StartFailure(
      `The database in ${folder} is damaged. Replace everything in this folder with your last copy; or move everything in it to another place, start Tolva and restore a backup under “Settings, Import and export”.`,
    );
  }
  if (/^(EACCES|EPERM|EROFS|SQLITE_READONLY|SQLITE_CANTOPEN)/.test(code)) {
    return new StartFailure(
      `Tolva cannot write to its data folder ${folder}. Connect its disk if that is missing, give your user write access, or set TOLVA_DATA to another folder.`,
    );
  }
  const trouble = asTemporaryError(error)?.code;
  if (trouble === 'disk_full') {
    return new StartFailure(
      'The disk is full, so Tolva cannot start. Free some space and start it again.',
    );
  }
  if (trouble === 'data_locked') {
    return new StartFailure(
      `Another program has locked the database in ${folder}. Close it and start Tolva again.`,
    );
  }
  if (code === 'EEXIST' || code === 'ENOTDIR') {
    return new StartFailure(
      `Tolva needs a folder for its data, and ${folder} is a file or lies in one. Set TOLVA_DATA to a folder.`,
    );
  }
  // The widest check comes last, because earlier it could take errors that have more precise
  // advice above.
  if (isSystemError(error)) {
    return new StartFailure(
      `Tolva cannot open its data folder ${folder} (${code}). Connect its disk, or set TOLVA_DATA to another folder.`,
    );
  }
  return error;
}
