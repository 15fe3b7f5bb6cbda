// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { createComposerState } from '../composerState';
import type { Attachments, PendingAttachment } from '../types';
import { attachMarkedImage, isMarkableImage, markedImageName } from './attachMarkedImage';

// A reported type wins over the extension: 'photo.png' is refused as image/avif, and 'photo'
// passes as 'IMAGE/WebP' because case is ignored. Only an empty type lets the name decide.
it.each([
  ['photo.JPG', '', true],
  ['photo', 'IMAGE/WebP', true],
  ['photo.png', 'image/avif', false],
  ['drawing.svg', 'image/svg+xml', false],
  ['notes.txt', '', false],
])('decides whether %s of type "%s" can be drawn on', (name, type, expected) => {
  expect(isMarkableImage({ name, type })).toBe(expected);
});

// 'photo-Marked.png' loses its extension and then its old suffix, so a second copy does not become
// 'photo-marked-marked.png'. In 'v1.2 final' the text after the dot contains a space, so it does
// not count as an extension.
it.each([
  ['photo.jpeg', 'photo-marked.png'],
  ['photo-Marked.png', 'photo-marked.png'],
  ['v1.2 final', 'v1.2 final-marked.png'],
  ['', 'image-marked.png'],
])('names the marked copy of "%s"', (name, expected) => {
  expect(markedImageName(name)).toBe(expected);
});

// A null outcome means that the copy leaves the list instead of getting a new status.
it.each([
  ['succeeds', 'ready', ['copy']],
  ['waits for the connection', 'local', ['copy']],
  ['is rejected', null, ['original']],
] as const)(
  'keeps either the original or the marked copy when the upload of the copy %s',
  async (_, outcome, left) => {
    const composer = createComposerState();
    const chosen = (uploadId: string, file: File): PendingAttachment => ({
      uploadId,
      file,
      status: 'uploading',
    });
    const original = { ...chosen('original', new File([], 'a.png')), status: 'ready' as const };
    const drawn = new File([], 'a-marked.png');
    // Holds the same File object as `drawn`, because the copy is looked up by identity and not by
    // name.
    const copy = chosen('copy', drawn);
    composer.set({ files: { t: [original] } });
    const attachments = {
      async attach() {
        composer.set({ files: { t: [original, copy] } });
        return true;
      },
      remove: (threadId: string, uploadId: string) =>
        composer.set(({ files }) => ({
          files: { [threadId]: (files[threadId] ?? []).filter((one) => one.uploadId !== uploadId) },
        })),
    } as unknown as Attachments;

    const target = { threadId: 't', uploadId: 'original', file: original.file };
    await attachMarkedImage({ composer, attachments }, target, drawn);
    // Both must be present here. Removing the original as soon as attach() resolves would lose the
    // picture if the upload then failed.
    expect(composer.get().files.t).toHaveLength(2);
    if (outcome) composer.set({ files: { t: [original, { ...copy, status: outcome }] } });
    else attachments.remove('t', 'copy');
    expect(composer.get().files.t?.map(({ uploadId }) => uploadId)).toEqual(left);
  },
);
