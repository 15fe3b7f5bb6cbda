const MIB = 1024 * 1024;

export const filesPerPick = 10;
export const filesPerThread = 20;

const isPicture = ({ type }: File) => /^image\/(png|jpeg|gif|webp)$/i.test(type);

const isTooLarge = (file: File) => file.size > (isPicture(file) ? 10 : 100) * MIB;

/** What may be attached of one pick, drop or paste, and the names of what is too large. */
export function sortPickedFiles(files: File[]): { accepted: File[]; tooLarge: string[] } {
  const taken = files.slice(0, filesPerPick);
  return {
    accepted: taken.filter((file) => !isTooLarge(file)),
    tooLarge: taken.filter(isTooLarge).map((file) => file.name),
  };
}
