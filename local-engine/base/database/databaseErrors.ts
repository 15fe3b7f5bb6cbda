import { ApiError } from '../http/apiError';

const diskFullCodes = /^(SQLITE_FULL|SQLITE_IOERR_(WRITE|SHMOPEN|SHMSIZE)|ENOSPC|EDQUOT|EFBIG)$/;
const lockedCodes = /^SQLITE_(BUSY|LOCKED)/;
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
    const text = 'The disk is full. Make room on the computer on which Tolva runs.';
    return new ApiError(507, 'disk_full', text);
  }
  if (lockedCodes.test(code)) {
    return new ApiError(503, 'data_locked', 'Another program holds the data of Tolva locked.');
  }
  return undefined;
}

/**
 * Returns the API error for a damaged database, which does not pass by itself. Returns undefined
 * for any other error.
 */
export function asPermanentError(error: unknown): ApiError | undefined {
  if (!damagedCodes.test(errorCodeOf(error))) return undefined;
  const text = 'The database of Tolva is damaged. Start Tolva again: it says what to do.';
  return new ApiError(500, 'data_damaged', text);
}
