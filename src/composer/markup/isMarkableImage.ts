/** Whether a file is a picture that can be drawn on. Some systems name no type: then its name tells. */
export function isMarkableImage(file: Pick<File, 'name' | 'type'> | undefined): boolean {
  if (!file) return false;
  return file.type
    ? /^image\/(png|jpeg|webp|gif|bmp)$/i.test(file.type)
    : /\.(png|jpe?g|webp|gif|bmp)$/i.test(file.name);
}
