import type { FileLinkContext } from '../../../content';
import type { BlobDownload } from '../../../engine/client/requestCore';
import { downloadMessageFile } from '../../../engine/endpoints/attachments';
import { EngineError } from '../../../engine/errors';

const MAX_CACHED = 60;
const downloads = new Map<string, Promise<BlobDownload>>();

const getCacheKey = ({ threadId, messageId }: FileLinkContext, path: string) =>
  [threadId, messageId, path].join('|');

function cacheDownload(key: string, download: Promise<BlobDownload>): Promise<BlobDownload> {
  downloads.set(key, download);
  download.catch(() => {
    if (downloads.get(key) === download) downloads.delete(key);
  });
  const [oldest] = downloads.keys();
  if (downloads.size > MAX_CACHED && oldest !== undefined) downloads.delete(oldest);
  return download;
}

/** Downloads a file that a message links to. Each file is requested only once. */
export function fetchMessageFileCached(
  context: FileLinkContext,
  path: string,
): Promise<BlobDownload> {
  const key = getCacheKey(context, path);
  const { client, threadId, messageId } = context;
  return (
    downloads.get(key) ?? cacheDownload(key, downloadMessageFile(client, threadId, messageId, path))
  );
}

/**
 * Downloads a file after the user has clicked its link. Unlike `fetchMessageFileCached`, this
 * also allows files from outside the bot's folder.
 */
export async function fetchFileForOpening(
  context: FileLinkContext,
  path: string,
): Promise<BlobDownload> {
  try {
    return await fetchMessageFileCached(context, path);
  } catch (error) {
    if (!(error instanceof EngineError) || error.code !== 'outside_workspace') throw error;
    const { client, threadId, messageId } = context;
    return cacheDownload(
      getCacheKey(context, path),
      downloadMessageFile(client, threadId, messageId, path, true),
    );
  }
}
