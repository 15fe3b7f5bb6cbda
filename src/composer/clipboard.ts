/** The files of a paste. Spreadsheets and word processors add a picture of the copied text. */
export function pastedFiles({ files, types }: DataTransfer): File[] {
  const isFormattedText = types.includes('text/html') && types.includes('text/plain');
  return isFormattedText ? [] : [...files];
}
