/*
 * Checks which kind of preview follows from the flags, the content type and the size of a blob.
 */
import { expect, it } from 'vitest';
import { createFilePreview } from './createFilePreview';

const bytes = (type = '', size = 1) => new Blob([new Uint8Array(size)], { type });

// The two large blobs mark both sides of the limit: 200,000 bytes are still shown as text, 200,001
// are not.
it.each([
  ['a file known as an image', { isImage: true }, bytes('application/octet-stream'), 'image'],
  ['a file with an image content type', {}, bytes('image/webp'), 'image'],
  [
    'a text file without a text content type',
    { isText: true },
    bytes('application/octet-stream', 200_000),
    'text',
  ],
  ['a text file above the size limit', { isText: true }, bytes('text/plain', 200_001), 'file'],
  ['a PDF', {}, bytes('application/pdf'), 'file'],
])('chooses the kind of preview for %s', async (_case, known, blob, kind) => {
  URL.createObjectURL ??= () => 'blob:x';
  const named = { name: 'n', isImage: false, isText: false, ...known };
  expect((await createFilePreview({ blob, filename: 'n' }, named)).kind).toBe(kind);
});
