import type { FileLinkContext } from '../../../content';
import type { BlobDownload } from '../../../engine/client/requestCore';
import { downloadMessageFile } from '../../../engine/endpoints/attachments';
import { EngineError } from '../../../engine/errors';

const maxKept = 60;
const downloads = new Map<string, Promise<BlobDownload>>();

const keyOf = ({ threadId, messageId }: FileLinkContext, path: string) =>
  [threadId, messageId, path].join('|');

function keep(key: string, download: Promise<BlobDownload>): Promise<BlobDownload> {
  downloads.set(key, download);
  download.catch(() => {
    if (downloads.get(key) === download) downloads.delete(key);
  });
  const [oldest] = downloads.keys();
  if (downloads.size > maxKept && oldest !== undefined) downloads.delete(oldest);
  return download;
}

/** The file that a message links to. The page asks the engine for it once. */
export function fetchMessageFileCached(
  context: FileLinkContext,
  path: string,
): Promise<BlobDownload> {
  const key = keyOf(context, path);
  const { client, threadId, messageId } = context;
  return downloads.get(key) ?? keep(key, downloadMessageFile(client, threadId, messageId, path));
}

/** The same for a reader who opens the link, also when the bot took the file from elsewhere. */
export async function fetchOpenedFile(
  context: FileLinkContext,
  path: string,
): Promise<BlobDownload> {
  try {
    return await fetchMessageFileCached(context, path);
  } catch (error) {
    if (!(error instanceof EngineError) || error.code !== 'outside_workspace') throw error;
    const { client, threadId, messageId } = context;
    return keep(keyOf(context, path), downloadMessageFile(client, threadId, messageId, path, true));
  }
}
