/*
 * Runs the files adapter on a map instead of the phone's storage. The test stores attachments
 * under two account scopes, then checks the paths, the way back through listing and reading, and
 * the size limits.
 */
import { expect, it } from 'vitest';
import type { NativePlatform } from '../nativePlatform';
import { createFilesAdapter } from './files';

function filesInMemory() {
  const stored = new Map<string, string>();
  const write = async (path: string, data: string) => void stored.set(path, data);
  const read = async (path: string) => {
    const data = stored.get(path);
    if (data === undefined) throw new Error('no such file');
    return data;
  };
  const files: NativePlatform['files'] = {
    // Staging has to carry on when the folder cannot be made, as happens when it already exists.
    makeFolder: () => Promise.reject(new Error('exists')),
    writeBase64: write,
    writeText: write,
    readBase64: read,
    readText: read,
    list: async (folder) =>
      [...stored.keys()]
        .filter((path) => path.startsWith(`${folder}/`))
        .map((path) => path.slice(folder.length + 1)),
  };
  return { stored, adapter: createFilesAdapter(files) };
}

it('stores attachments by account scope and never uses a file name as a path', async () => {
  const { stored, adapter } = filesInMemory();
  const file = { fileName: '../../a.txt', base64Data: 'YQ==', sizeBytes: 1 };
  const own = await adapter.stagePrivateAttachment({ ...file, accountScope: 'me/x y' });
  await adapter.stagePrivateAttachment({ ...file, accountScope: '..' });
  // Data and metadata are separate files, so two attachments give four paths. Neither the slash in
  // the first scope nor the '..' of the second survives.
  expect([...stored.keys()].map((path) => path.split('/').slice(0, -1).join('/'))).toEqual([
    'tolva-outbox-blobs/me_x_y',
    'tolva-outbox-blobs/me_x_y',
    'tolva-outbox-blobs/default',
    'tolva-outbox-blobs/default',
  ]);
  expect(await adapter.listScopedAttachments('me/x y')).toEqual([own]);
  expect(await adapter.readPrivateAttachmentBase64('me/x y', own.opaqueRef)).toBe('YQ==');
  expect(await adapter.readPrivateAttachmentBase64('me/x y', 'att_/../x')).toBeNull();
  // Zero is too small, NaN is not a finite number, and the last size is one byte over the limit.
  for (const sizeBytes of [0, Number.NaN, 262_144_001]) {
    const staging = adapter.stagePrivateAttachment({ ...file, sizeBytes });
    await expect(staging).rejects.toThrow('ERR_ATTACHMENT_SIZE_LIMIT');
  }
});
