import { asPermanentError, asTemporaryError } from './databaseErrors';

/**
 * Reads something that belongs to another account. If it is damaged, the reader gets undefined,
 * and still sees everything else.
 */
export function readForeign<Result>(read: () => Result): Result | undefined {
  try {
    return read();
  } catch (error) {
    if (asTemporaryError(error) ?? asPermanentError(error)) throw error;
    console.error(error);
    return undefined;
  }
}
