import { fstatSync } from 'node:fs';

/**
 * Whether the engine's output goes into a file, such as `nohup.out`. Codes that let somebody in are
 * not printed there: bots, and guests of lent folders, may read files. The output of a worker
 * thread has no file descriptor.
 */
export function isFileOutput({ fd }: { fd?: number }): boolean {
  try {
    return fd !== undefined && fstatSync(fd).isFile();
  } catch {
    // Some versions of Windows do not describe a terminal.
    return false;
  }
}

export const CODE_IS_HIDDEN =
  'Codes that let somebody in are not printed into a file. Run `npm start` again in a terminal.';
