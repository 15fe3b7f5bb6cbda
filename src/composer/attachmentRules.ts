import { isPicture, MAX_FILE_BYTES, MAX_PICTURE_BYTES } from '../engine/fileLimits';

export const maxFilesPerPick = 10;
export const maxFilesPerMessage = 20;

const isTooLarge = ({ size, type }: File) =>
  size > (isPicture(type) ? MAX_PICTURE_BYTES : MAX_FILE_BYTES);

/**
 * Returns the files of one pick, drop or paste that may be attached, and the names of files that
 * are too large.
 */
export function validateFiles(files: File[]): { accepted: File[]; tooLarge: string[] } {
  const limited = files.slice(0, maxFilesPerPick);
  return {
    accepted: limited.filter((file) => !isTooLarge(file)),
    tooLarge: limited.filter(isTooLarge).map((file) => file.name),
  };
}
