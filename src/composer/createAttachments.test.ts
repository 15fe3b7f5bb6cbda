// @vitest-environment jsdom

import { beforeEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../engine/client/EngineClient';
import { mockEngineCalls } from '../engine/client/testing/mockEngineCalls';
import { EngineError } from '../engine/errors';
import { createComposerState, isUploading } from './composerState';
import { createAttachments, validateFiles } from './createAttachments';
import type { ComposerParts } from './types';

const uploadAttachment = vi.fn();
/**
 * One shared object that `outbox.get` returns each time, so a test can go offline even after
 * `createAttachments` has run.
 */
const outbox = { offline: false, browserOnline: true };
let parts: ComposerParts;

beforeEach(() => {
  // The reset also drops one-time rejections that a test queued but didn't use. It removes the
  // default implementation too, so that is set again right after.
  uploadAttachment.mockReset();
  uploadAttachment.mockImplementation(async ({ name }: File) => ({
    kind: 'file',
    name,
    path: name,
  }));
  outbox.offline = false;
  // Holds just the members these tests need, hence the cast. The composer state is the real one,
  // created anew so that no files or errors carry over between tests.
  parts = {
    engine: {
      get: () => ({ selection: { botId: 'b', threadId: 't' } }),
      api: mockEngineCalls(new EngineClient(), { uploadAttachment }),
      loopbackEngine: true,
    },
    outbox: { get: () => outbox },
    composer: createComposerState(),
  } as unknown as ComposerParts;
});

const files = (...names: string[]) => names.map((name) => new File(['x'], name));
/**
 * Summarises the files of a thread as "name status", for example "later uploading".
 */
const chips = (threadId = 't') =>
  (parts.composer.get().files[threadId] ?? []).map(({ file, status }) => `${file.name} ${status}`);
const getErrorText = () => parts.composer.get().attachmentError?.text;
/**
 * `attach` resolves before its uploads end, so tests poll until thread "t" has no uploading file.
 */
const settled = () => vi.waitFor(() => expect(isUploading(parts.composer.get(), 't')).toBe(false));

it('keeps files for later if the engine is unreachable, and names rejected files', async () => {
  uploadAttachment
    .mockRejectedValueOnce(new EngineError('gone', 0))
    .mockRejectedValueOnce(new EngineError('no', 415));
  const { attach } = createAttachments(parts);
  expect(await attach(files('later', 'refused', 'fine'))).toBe(true);
  // Checked straight after `attach`, while the uploads still run in the background.
  expect(chips()).toEqual(['later uploading', 'refused uploading', 'fine uploading']);
  await settled();
  // Status 0 counts as unreachable, so "later" stays as a local file. Status 415 is a refusal, so
  // "refused" disappears and is named in the error. "fine" gets the default implementation.
  expect(chips()).toEqual(['later local', 'fine ready']);
  expect(getErrorText()).toMatch(/^Could not upload: refused\./);
});

it('focuses the composer after attaching, without moving the cursor in it', async () => {
  document.body.innerHTML = '<textarea id="tolva-composer">half a thought</textarea>';
  const field = document.querySelector('textarea') as HTMLTextAreaElement;
  const { attach } = createAttachments(parts);
  await attach(files('one'));
  // The focus is set in a later task, so it has to be awaited before the cursor is moved.
  await vi.waitFor(() => expect(document.activeElement).toBe(field));
  field.setSelectionRange(4, 4);
  await attach(files('two'));
  await settled();
  // Focusing again would put the cursor at the end, position 14. It stays at 4 because `attach`
  // leaves a field alone that already has the focus.
  expect(field.selectionStart).toBe(4);
  document.body.innerHTML = '';
});

it('reports only once that the file storage is full', async () => {
  uploadAttachment.mockRejectedValue(new EngineError('full', 507, 'storage_full'));
  await createAttachments(parts).attach(files('one', 'two'));
  await settled();
  expect(chips()).toEqual([]);
  // After the storage sentence the pattern leaves room for just one more sentence, so a reason
  // repeated for the second file would fail.
  expect(getErrorText()).toMatch(
    /^Could not upload: one, two\..* The file storage is full\.[^.]*\.$/,
  );
});

it('accepts up to twenty files per message, and reports when there were more', async () => {
  const { attach } = createAttachments(parts);
  outbox.offline = true;
  const many = (start: string, count: number) =>
    files(...Array.from({ length: count }, (_, at) => `${start}${at}`));
  await attach(many('a', 10));
  await attach(many('b', 5));
  expect(getErrorText()).toBeUndefined();
  // Fifteen files are attached already, so five of these eight fit and the other three cause the
  // error. The next call finds no free slot and resolves to false.
  await attach(many('c', 8));
  expect(chips()).toHaveLength(20);
  expect(getErrorText()).toMatch(/^Not all files were added/);
  expect(await attach(files('one more'))).toBe(false);
  expect(uploadAttachment).not.toHaveBeenCalled();
});

it('adds files to the thread for which they were chosen', async () => {
  const { attach } = createAttachments(parts);
  await attach(files('drawing'), 'other');
  await settled();
  // The explicit thread wins over the selected thread "t", which stays empty.
  expect([chips(), chips('other')]).toEqual([[], ['drawing ready']]);
});

/**
 * Only these three fields matter to `validateFiles`, so no real `File` of that size is needed.
 */
const file = (name: string, type: string, size: number) => ({ name, type, size }) as File;
const mib = 1024 * 1024;

it('takes the first ten chosen files, without those over the size limit', () => {
  const { accepted, tooLarge } = validateFiles([
    file('fits.png', 'image/PNG', 10 * mib),
    file('large.png', 'image/png', 10 * mib + 1),
    file('drawing.svg', 'image/svg+xml', 10 * mib + 1),
    file('film.mp4', 'video/mp4', 100 * mib + 1),
    ...Array.from({ length: 8 }, () => file('more', '', 1)),
  ]);
  expect(tooLarge).toEqual(['large.png', 'film.mp4']);
  expect(accepted.map(({ name }) => name).slice(0, 3)).toEqual(['fits.png', 'drawing.svg', 'more']);
  // Of the ten files that count, two are too large. The last two of the twelve are cut off and
  // appear in neither list.
  expect(accepted).toHaveLength(8);
});
