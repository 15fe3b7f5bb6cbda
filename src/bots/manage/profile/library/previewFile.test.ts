/*
 * Checks which kind of preview `previewFile` picks from the kind, content type and name of a file,
 * and that long text is cut.
 */
import { expect, it } from 'vitest';
import type { LibraryItem } from '../../../../engine/records/workspaceTypes';
import { previewFile } from './previewFile';

const item = (name: string, values: Partial<LibraryItem> = {}): LibraryItem => ({
  id: name,
  name,
  path: name,
  kind: 'file',
  ...values,
});

const blob = (type: string, text = 'x') => new Blob([text], { type });

// The image check comes first, so "a.HEIC" is an image although its content type is a general one.
// The name checks ignore case, which is why "App.TSX" counts as text.
it.each([
  ['an image with a known kind', item('a', { kind: 'image' }), blob(''), 'image'],
  ['an image with only a content type', item('a'), blob('image/webp'), 'image'],
  ['a HEIC photo without an image type', item('a.HEIC'), blob('application/octet-stream'), 'image'],
  ['a text file with only a content type', item('a'), blob('application/ld+json'), 'text'],
  ['a text file with only a file name', item('App.TSX'), blob(''), 'text'],
  ['an HTML file that was sent as an attachment', item('a.html'), blob('text/html'), 'text'],
  ['an app created by a bot', item('a', { kind: 'app' }), blob('text/html'), 'page'],
  [
    'a Word document (no preview)',
    item('a.docx'),
    blob('application/vnd.openxmlformats-officedocument.wordprocessingml.document'),
    undefined,
  ],
  ['a PDF (no preview)', item('a.pdf'), blob('application/pdf'), undefined],
])('chooses the right preview for %s', async (_, file, content, kind) => {
  expect((await previewFile(file, content))?.kind).toBe(kind);
});

it('shortens the preview of a long text', async () => {
  const shown = await previewFile(item('a.txt'), blob('', 'x'.repeat(100_001)));
  // The kind check narrows the type so that `text` can be read. Any other kind gives false, which
  // also fails the comparison with 100,000.
  expect(shown?.kind === 'text' && shown.text.length).toBe(100_000);
});
