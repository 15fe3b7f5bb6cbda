const MIB = 1024 * 1024;

export const maxFilesPerPick = 10;
export const maxFilesPerMessage = 20;

const isImage = ({ type }: File) => /^image\/(png|jpeg|gif|webp)$/i.test(type);

const isTooLarge = (file: File) => file.size > (isImage(file) ? 10 : 100) * MIB;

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
