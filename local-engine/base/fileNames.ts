const MAX_BYTES = 255;
/** Windows writes to a device instead of a file with such a name, whatever its ending is. */
const windowsDevice = /^(?=(con|prn|aux|nul|conin\$|conout\$|(com|lpt)[\d¹²³]) *(\.|$))/i;

/** Turns a name from outside into one that a file on this system can have. */
export function toFileName(name: string, platform = process.platform): string {
  let fileName = name.replace(/[\\/\p{Cc}]|^\.{1,2}$/gu, '_').toWellFormed() || '_';
  if (platform === 'win32') {
    fileName = fileName.replace(/[<>:"|?*]|[. ]$/g, '_').replace(windowsDevice, '_');
  }
  // The end of a name tells what kind of file it is.
  while (Buffer.byteLength(fileName) > MAX_BYTES) fileName = fileName.replace(/^./su, '');
  return fileName;
}

/** Returns "report.pdf", or "report (2).pdf" if that name is taken. */
export function findFreeName(name: string, taken: Set<string>): string {
  const [, baseName = name, extension = ''] = /^(.+?)(\.\w{1,8})?$/.exec(name) ?? [];
  let free = name;
  for (let copy = 2; taken.has(free); copy++) free = `${baseName} (${copy})${extension}`;
  return free;
}
