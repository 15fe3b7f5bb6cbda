/*
 * Tests the cache of message downloads: shared requests, a retry after a failure, the size limit
 * and the second request for files outside the workspace. The cache belongs to the module and
 * outlives a single test, so each context gets its own message id. The engine call is mocked, and
 * its call count shows whether the cache answered.
 */
import { expect, it, vi } from 'vitest';
import type { FileLinkContext } from '../../../content';
import { EngineClient } from '../../../engine/client/EngineClient';
import type { BlobDownload } from '../../../engine/client/requestCore';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../../engine/errors';
import { fetchFileForOpening, fetchMessageFileCached } from './messageFileCache';

const bytes = (type = '', size = 1) => new Blob([new Uint8Array(size)], { type });
/**
 * One shared object, so `toBe` can compare results by identity.
 */
const answer = { blob: bytes(), filename: 'plan.txt' };

type Download = (
  threadId: string,
  messageId: string,
  path: string,
  isOutside?: boolean,
) => Promise<BlobDownload>;

let messages = 0;
/** Each call uses a new message, because downloads are cached by message. */
function createFileContext(downloadMessageFile: Download): FileLinkContext {
  messages += 1;
  const client = mockEngineCalls(new EngineClient(), { downloadMessageFile });
  return { threadId: 't', messageId: `m${messages}`, attachments: [], client };
}

it('downloads a file once, and again after a failure', async () => {
  const download = vi.fn(async () => answer);
  // Only the first call rejects; later ones fall back to the answer above.
  download.mockRejectedValueOnce(new Error('cut'));
  const context = createFileContext(download);
  const first = fetchMessageFileCached(context, '/a');
  // The first download has not settled yet, so this compares promises: callers at the same time
  // share one request, even one that will fail.
  expect(fetchMessageFileCached(context, '/a')).toBe(first);
  await expect(first).rejects.toThrow('cut');
  expect(await fetchMessageFileCached(context, '/a')).toBe(answer);
  expect(await fetchMessageFileCached(context, '/a')).toBe(answer);
  expect(download).toHaveBeenCalledTimes(2);
});

it('caches the newest sixty files', async () => {
  const download = vi.fn(async () => answer);
  const context = createFileContext(download);
  // Stores 61 files, `/0` to `/60`, so the last one pushes out `/0`. `/1` is still cached and
  // leaves the count at 61, while `/0` needs request 62. Asking for `/0` first would push out
  // `/1`.
  for (let count = 0; count <= 60; count += 1) await fetchMessageFileCached(context, `/${count}`);
  await fetchMessageFileCached(context, '/1');
  expect(download).toHaveBeenCalledTimes(61);
  await fetchMessageFileCached(context, '/0');
  expect(download).toHaveBeenCalledTimes(62);
});

it('loads a file from outside the bot workspace only when the user opens its link', async () => {
  const download = vi.fn<Download>(async (_thread, _message, _path, isAllowed) => {
    if (!isAllowed) throw new EngineError('Elsewhere', 403, 'outside_workspace');
    return answer;
  });
  const context = createFileContext(download);
  await expect(fetchMessageFileCached(context, '/a')).rejects.toThrow('Elsewhere');
  expect(await fetchFileForOpening(context, '/a')).toBe(answer);
  // The permitted download has replaced the failed one under the same key, so the plain fetch now
  // succeeds too.
  expect(await fetchMessageFileCached(context, '/a')).toBe(answer);

  // An engine error with a different code is passed on unchanged.
  const other = createFileContext(async () => Promise.reject(new EngineError('Gone', 404)));
  await expect(fetchFileForOpening(other, '/a')).rejects.toThrow('Gone');
});
