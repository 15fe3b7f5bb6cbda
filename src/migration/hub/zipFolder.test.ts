import { expect, it } from 'vitest';
import { zipFolder } from './zipFolder';

/** Creates a folder as browsers pass it after a drop. `sizes` are the sizes of its files in MB. */
function createFolder(sizes: number[]): FileSystemDirectoryEntry {
  const entries = sizes.map((size, at) => ({
    fullPath: `/export/${at}.json`,
    file: (give: (file: File) => void) => give({ size: size * 1024 * 1024 } as File),
  }));
  const readEntries = (give: (some: object[]) => void) => give(entries.splice(0, 100));
  return { name: 'export', createReader: () => ({ readEntries }) } as never;
}

it.each([
  [[100, 29], /^The archive is larger than 128 MB\. Export a shorter period and retry\.$/],
  [Array(2001).fill(0), /^The archive has more than 2000 files\. Export a shorter period/],
])('rejects a folder over the limits without advice to unpack it', async (sizes, sentence) => {
  await expect(zipFolder(createFolder(sizes))).rejects.toThrow(sentence);
});
