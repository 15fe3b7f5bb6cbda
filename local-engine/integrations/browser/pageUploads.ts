import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { toFileName } from '../../base/fileNames';
import { newId } from '../../base/ids';

export interface PageUpload {
  name: string;
  content: AsyncIterable<Uint8Array>;
}

/**
 * Stores files under their own names for a page's file chooser. They are deleted when the browser
 * starts next time.
 */
export async function savePageUploads(folder: string, files: PageUpload[]): Promise<string[]> {
  const paths: string[] = [];
  for (const { name, content } of files) {
    const uploadFolder = join(folder, newId());
    await mkdir(uploadFolder, { recursive: true, mode: 0o700 });
    const path = join(uploadFolder, toFileName(name.slice(-200) || 'file'));
    await pipeline(content, createWriteStream(path, { mode: 0o600 }));
    paths.push(path);
  }
  return paths;
}
