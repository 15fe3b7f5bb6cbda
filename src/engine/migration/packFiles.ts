/*
 * Builds a ZIP archive while leaving the file contents unread: only the headers are created here,
 * and each file joins the result as a blob part. One loop collects the local headers with their
 * data and, in parallel, the directory entries that point back to them.
 */
import { DIRECTORY, END, LOCAL } from './zip';

/**
 * Fields that are not listed stay zero, which for the compression method means stored data.
 */
function record(length: number, fields: [at: number, bytes: 2 | 4, value: number][]): ArrayBuffer {
  const view = new DataView(new ArrayBuffer(length));
  for (const [at, bytes, value] of fields) {
    if (bytes === 2) view.setUint16(at, value, true);
    else view.setUint32(at, value, true);
  }
  return view.buffer;
}

/** Puts files into one archive as they are, without reading them. */
export function packFiles(name: string, files: { path: string; file: File }[]): File {
  const parts: BlobPart[] = [];
  const directory: BlobPart[] = [];
  let offset = 0;
  for (const { path, file } of files) {
    const title = new TextEncoder().encode(path);
    const local = record(LOCAL.bytes, [
      [0, 4, LOCAL.signature],
      [26, 2, title.length],
    ]);
    const entry = record(DIRECTORY.bytes, [
      [0, 4, DIRECTORY.signature],
      [20, 4, file.size],
      [24, 4, file.size],
      [28, 2, title.length],
      [42, 4, offset],
    ]);
    parts.push(local, title, file);
    directory.push(entry, title);
    // Points to the next local header and, after the last file, to the directory.
    offset += LOCAL.bytes + title.length + file.size;
  }
  const end = record(END.bytes, [
    [0, 4, END.signature],
    [10, 2, files.length],
    [16, 4, offset],
  ]);
  return new File([...parts, ...directory, end], name);
}
