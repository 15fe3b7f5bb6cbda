import { ApiError } from '../http/apiError';

const diskFullCodes = /^(SQLITE_FULL|SQLITE_IOERR_(WRITE|SHMOPEN|SHMSIZE)|ENOSPC|EDQUOT|EFBIG)$/;
const lockedCodes = /^SQLITE_(BUSY|LOCKED)/;
/** Codes of Node.js for failed system calls, and those of SQLite for the same. */
const systemCodes = /^(E[A-Z0-9]+|SQLITE_(CANTOPEN|IOERR|NOMEM)(_\w+)?)$/;
const damagedCodes = /^SQLITE_(CORRUPT|NOTADB)/;

const errorCodeOf = (error: unknown): string =>
  error instanceof Error ? String((error as NodeJS.ErrnoException).code ?? '') : '';

/**
 * Returns the API error for a full disk or a locked database, which can pass by itself. Returns
 * undefined for any other error.
 */
export function asTemporaryError(error: unknown): ApiError | undefined {
  const code = errorCodeOf(error);
  if (diskFullCodes.test(code)) {
    const text = 'The disk is full. Free up space on the computer that runs Tolva.';
    return new ApiError(507, 'disk_full', text);
  }
  if (lockedCodes.test(code)) {
    return new ApiError(503, 'data_locked', "Another program has locked Tolva's data.");
  }
  return undefined;
}

/**
 * Returns the API error for a damaged database, which does not pass by itself. Returns undefined
 * for any other error.
 */
export function asPermanentError(error: unknown): ApiError | undefined {
  if (!damagedCodes.test(errorCodeOf(error))) return undefined;
  const text = "Tolva's database is damaged. Restart Tolva: the terminal says what to do.";
  return new ApiError(500, 'data_damaged', text);
}

/**
 * Whether the operating system has refused something, for example because too many files are open
 * or another program uses the file. Most of these errors pass by themselves.
 */
export const isSystemError = (error: unknown): boolean => systemCodes.test(errorCodeOf(error));
