/**
 * Returns the files of a paste event. Spreadsheets and word processors add an image of the copied
 * text, which is ignored.
 */
export function getPastedFiles({ files, types }: DataTransfer): File[] {
  const isFormattedText = types.includes('text/html') && types.includes('text/plain');
  return isFormattedText ? [] : [...files];
}
