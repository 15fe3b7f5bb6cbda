/*
 * Checks when the files of a paste are dropped in favour of its text.
 */
import { expect, it } from 'vitest';
import { getPastedFiles } from './pastedFiles';

const file = (name: string, type: string, size: number) => ({ name, type, size }) as File;

it('pastes copied table text as text, and a picture as a file', () => {
  const files = [file('image.png', 'image/png', 1)] as unknown as FileList;
  const paste = (...types: string[]) => getPastedFiles({ files, types } as unknown as DataTransfer);
  // Plain text beside HTML marks copied text, so its picture is dropped; HTML alone keeps the
  // file.
  expect(paste('text/plain', 'text/html', 'Files')).toEqual([]);
  expect(paste('text/html', 'Files')).toHaveLength(1);
});
