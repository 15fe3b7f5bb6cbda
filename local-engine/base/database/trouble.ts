import { Refusal } from '../http/refusal';

const isFull = /^(SQLITE_FULL|SQLITE_IOERR_(WRITE|SHMOPEN|SHMSIZE)|ENOSPC|EDQUOT|EFBIG)$/;
const isLocked = /^SQLITE_(BUSY|LOCKED)/;
const isDamaged = /^SQLITE_(CORRUPT|NOTADB)/;

const codeOf = (error: unknown): string =>
  error instanceof Error ? String((error as NodeJS.ErrnoException).code ?? '') : '';

/** Why nothing can be stored for a while, though nothing is wrong with the data or the program. */
export function passingTrouble(error: unknown): Refusal | undefined {
  const code = codeOf(error);
  if (isFull.test(code)) {
    const text = 'The disk is full. Make room on the computer on which Tolva runs.';
    return new Refusal(507, 'disk_full', text);
  }
  if (isLocked.test(code)) {
    return new Refusal(503, 'data_locked', 'Another program holds the data of Tolva locked.');
  }
  return undefined;
}

/** The same for what does not pass by itself. */
export function lastingTrouble(error: unknown): Refusal | undefined {
  if (!isDamaged.test(codeOf(error))) return undefined;
  const text = 'The database of Tolva is damaged. Start Tolva again: it says what to do.';
  return new Refusal(500, 'data_damaged', text);
}
