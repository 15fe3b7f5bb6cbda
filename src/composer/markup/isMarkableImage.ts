/** Some systems report no MIME type. The file extension decides then. */
export function isMarkableImage(file: Pick<File, 'name' | 'type'> | undefined): boolean {
  if (!file) return false;
  return file.type
    ? /^image\/(png|jpeg|webp|gif|bmp)$/i.test(file.type)
    : /\.(png|jpe?g|webp|gif|bmp)$/i.test(file.name);
}
