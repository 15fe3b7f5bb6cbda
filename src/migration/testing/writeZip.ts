import { deflateRawSync } from 'node:zlib';

interface ZipFile {
  name: string;
  content?: string | Uint8Array;
  /**
   * The compression method; 8 (deflate) by default. Other methods are only written to the header,
   * and the content is stored uncompressed.
   */
  method?: number;
  /** An uncompressed size to write into the archive's directory instead of the true one. */
  claims?: number;
  /** Marks the file as encrypted. */
  isLocked?: boolean;
}

const record = (length: number, fields: [at: number, bytes: 2 | 4, value: number][]) => {
  const buffer = Buffer.alloc(length);
  for (const [at, bytes, value] of fields) buffer.writeUIntLE(value, at, bytes);
  return buffer;
};

/**
 * Creates a small zip archive for tests. The options also create archives with wrong or
 * unsupported entries.
 */
export function writeZip(files: ZipFile[], { comment = '', count = files.length } = {}) {
  const parts: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const { name, content = '', method = 8, claims, isLocked = false } of files) {
    const plain = Buffer.from(content as string);
    const data = method === 8 ? deflateRawSync(plain) : plain;
    const title = Buffer.from(name);
    const size = claims ?? plain.length;
    const local = record(30, [
      [0, 4, 0x04034b50],
      [8, 2, method],
      [26, 2, title.length],
    ]);
    parts.push(local, title, data);
    const entry = record(46, [
      [0, 4, 0x02014b50],
      [8, 2, Number(isLocked)],
      [10, 2, method],
      [20, 4, data.length],
      [24, 4, size],
      [28, 2, title.length],
      [42, 4, offset],
    ]);
    directory.push(entry, title);
    offset += local.length + title.length + data.length;
  }
  const end = record(22, [
    [0, 4, 0x06054b50],
    [10, 2, count],
    [16, 4, offset],
    [20, 2, Math.min(comment.length, 65535)],
  ]);
  return new Uint8Array(Buffer.concat([...parts, ...directory, end, Buffer.from(comment)]));
}

/** Creates a ZIP file by file name. Content that is not a text is written as JSON. */
export const createZip = (files: Record<string, unknown>) =>
  writeZip(
    Object.entries(files).map(([name, content]) => ({
      name,
      content: typeof content === 'string' ? content : JSON.stringify(content),
    })),
  );
