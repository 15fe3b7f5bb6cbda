import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { newId } from '../../base/ids';

export interface GivenFile {
  name: string;
  content: AsyncIterable<Uint8Array>;
}

/** Puts files where a page can read them under their own names, for as long as the browser runs. */
export async function layOut(folder: string, files: GivenFile[]): Promise<string[]> {
  const paths: string[] = [];
  for (const { name, content } of files) {
    const place = join(folder, newId());
    await mkdir(place, { recursive: true, mode: 0o700 });
    const path = join(place, name.replace(/^\.+$|[\\/\p{Cc}]/gu, '_').slice(-200) || 'file');
    await pipeline(content, createWriteStream(path, { mode: 0o600 }));
    paths.push(path);
  }
  return paths;
}
