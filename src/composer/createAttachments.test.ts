// @vitest-environment jsdom

import { beforeEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../engine/client/EngineClient';
import { mockEngineCalls } from '../engine/client/testing/mockEngineCalls';
import { EngineError } from '../engine/errors';
import { createComposerState } from './composerState';
import { createAttachments } from './createAttachments';
import type { ComposerParts } from './types';

const uploadAttachment = vi.fn();
const outbox = { offline: false, browserOnline: true };
let parts: ComposerParts;

beforeEach(() => {
  uploadAttachment.mockReset();
  uploadAttachment.mockImplementation(async ({ name }: File) => ({
    kind: 'file',
    name,
    path: name,
  }));
  outbox.offline = false;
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
const chips = (threadId = 't') =>
  (parts.composer.get().files[threadId] ?? []).map(({ file, status }) => `${file.name} ${status}`);
const complaint = () => parts.composer.get().attachmentError?.text;
const settled = () => vi.waitFor(() => expect(parts.composer.get().isUploading).toBe(false));

it('uploads in turn, keeps for later what found no engine, and names what was refused', async () => {
  uploadAttachment
    .mockRejectedValueOnce(new EngineError('gone', 0))
    .mockRejectedValueOnce(new EngineError('no', 415));
  const { attach } = createAttachments(parts);
  expect(await attach(files('later', 'refused', 'fine'))).toBe(true);
  expect(chips()).toEqual(['later uploading', 'refused uploading', 'fine uploading']);
  await settled();
  expect(chips()).toEqual(['later local', 'fine ready']);
  expect(complaint()).toMatch(/^Could not upload: refused\./);
});

it('leads back to the text, and leaves whoever is writing where they are', async () => {
  document.body.innerHTML = '<textarea id="tolva-composer">half a thought</textarea>';
  const field = document.querySelector('textarea') as HTMLTextAreaElement;
  const { attach } = createAttachments(parts);
  await attach(files('one'));
  await vi.waitFor(() => expect(document.activeElement).toBe(field));
  field.setSelectionRange(4, 4);
  await attach(files('two'));
  await settled();
  expect(field.selectionStart).toBe(4);
  document.body.innerHTML = '';
});

it('says once why the engine has no room for files', async () => {
  uploadAttachment.mockRejectedValue(new EngineError('full', 507, 'storage_full'));
  await createAttachments(parts).attach(files('one', 'two'));
  await settled();
  expect(chips()).toEqual([]);
  expect(complaint()).toMatch(/^Could not upload: one, two\..* The file storage is full\.[^.]*\.$/);
});

it('fills a message up to twenty files, and says that there were more', async () => {
  const { attach } = createAttachments(parts);
  outbox.offline = true;
  const many = (start: string, count: number) =>
    files(...Array.from({ length: count }, (_, at) => `${start}${at}`));
  await attach(many('a', 10));
  await attach(many('b', 5));
  expect(complaint()).toBeUndefined();
  await attach(many('c', 8));
  expect(chips()).toHaveLength(20);
  expect(complaint()).toMatch(/^Not all files were added/);
  expect(await attach(files('one more'))).toBe(false);
  expect(uploadAttachment).not.toHaveBeenCalled();
});

it('stays with the thread for which the files were chosen', async () => {
  const { attach } = createAttachments(parts);
  await attach(files('drawing'), 'other');
  await settled();
  expect([chips(), chips('other')]).toEqual([[], ['drawing ready']]);
});
