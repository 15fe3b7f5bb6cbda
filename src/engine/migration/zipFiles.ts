/*
 * Builds an archive from File objects by writing the small records itself and passing the files on
 * as Blob parts. Local headers and directory entries are collected side by side, and the running
 * offset links them.
 */
import { DIRECTORY_ENTRY, END_RECORD, LOCAL_HEADER } from './zip';

function writeRecord(
  length: number,
  fields: [at: number, bytes: 2 | 4, value: number][],
): ArrayBuffer {
  // A new buffer is filled with zeros, so fields that aren't listed stay 0. For the method, 0
  // means stored.
  const view = new DataView(new ArrayBuffer(length));
  for (const [at, bytes, value] of fields) {
    if (bytes === 2) view.setUint16(at, value, true);
    else view.setUint32(at, value, true);
  }
  return view.buffer;
}

/** Creates an uncompressed zip archive without reading the files. */
export function zipFiles(name: string, files: { path: string; file: File }[]): File {
  const parts: BlobPart[] = [];
  const directory: BlobPart[] = [];
  let offset = 0;
  for (const { path, file } of files) {
    // Lengths and offsets count encoded bytes, not characters.
    const encodedPath = new TextEncoder().encode(path);
    const local = writeRecord(LOCAL_HEADER.bytes, [
      [0, 4, LOCAL_HEADER.signature],
      [26, 2, encodedPath.length],
    ]);
    const entry = writeRecord(DIRECTORY_ENTRY.bytes, [
      [0, 4, DIRECTORY_ENTRY.signature],
      [20, 4, file.size],
      [24, 4, file.size],
      [28, 2, encodedPath.length],
      [42, 4, offset],
    ]);
    parts.push(local, encodedPath, file);
    directory.push(entry, encodedPath);
    // A 5-byte path and a 10-byte file move the offset by 30 + 5 + 10 = 45. After the loop it is
    // the start of the directory.
    offset += LOCAL_HEADER.bytes + encodedPath.length + file.size;
  }
  const end = writeRecord(END_RECORD.bytes, [
    [0, 4, END_RECORD.signature],
    [10, 2, files.length],
    [16, 4, offset],
  ]);
  return new File([...parts, ...directory, end], name);
}
