/*
 * Uploads attachments, reports how much storage they use, and downloads or previews files that
 * belong to a message. An upload is checked for its size before anything is sent, then goes to one
 * of two endpoints, depending on whether it is a picture. The two message functions build their
 * address with the same helper and return a blob instead of a parsed record.
 */
import { jsonInit } from '../callApi';
import type { BlobDownload, RequestCore } from '../client/requestCore';
import { EngineError } from '../errors';
import { isPicture, MAX_FILE_BYTES, MAX_PICTURE_BYTES } from '../fileLimits';
import { newUuid } from '../newUuid';
import { asNumber, asRecord, nonEmptyText } from '../records/coerce';
import type { Attachment } from '../records/types';

export function getAttachmentStorage(
  client: RequestCore,
): Promise<{ usedBytes: number; maxBytes: number }> {
  return client.request('/api/attachment-storage', {}, (response) => {
    const body = asRecord(response);
    return { usedBytes: asNumber(body.usedBytes), maxBytes: asNumber(body.maxBytes) };
  });
}

/**
 * The upload ID is sent in the query and as the idempotency key. A caller that repeats an upload
 * has to pass the same ID again, because the default creates a new one for each call.
 */
export async function uploadAttachment(
  client: RequestCore,
  file: File,
  uploadId = newUuid(),
): Promise<Attachment> {
  const kind = isPicture(file.type) ? 'image' : 'file';
  // Pictures have a lower limit of their own, so it is tested before the general one. A file of
  // exactly the maximum size passes.
  if (kind === 'image' && file.size > MAX_PICTURE_BYTES) {
    throw new EngineError('Image is larger than 10 MiB', 413);
  }
  if (file.size > MAX_FILE_BYTES) throw new EngineError('File is larger than 100 MiB', 413);
  const id = `uploadId=${encodeURIComponent(uploadId)}`;
  const path =
    kind === 'image'
      ? `/api/attachments?${id}`
      : `/api/files?name=${encodeURIComponent(file.name)}&${id}`;
  // The browser leaves `file.type` empty if it does not know the type.
  const mime = file.type || 'application/octet-stream';
  return client.request(
    path,
    {
      method: 'POST',
      body: file,
      headers: { 'content-type': mime, 'idempotency-key': uploadId },
    },
    (response) => {
      const body = asRecord(response);
      // Without a path the attachment cannot be referred to, so this is an error. A missing name
      // or type is replaced by that of the local file.
      const stored = nonEmptyText(body.path);
      if (!stored) throw new EngineError('Upload returned no path', 500);
      return {
        kind,
        name: nonEmptyText(body.name) ?? file.name,
        path: stored,
        mime: nonEmptyText(body.mime) ?? mime,
      };
    },
    120_000,
  );
}

export function downloadMessageFile(
  client: RequestCore,
  threadId: string,
  messageId: string,
  path: string,
  isOutside = false,
): Promise<BlobDownload> {
  return client.requestBlob(messageFilePath(threadId, messageId), {
    ...jsonInit('POST', { path, ...(isOutside && { allowOutsideWorkspace: true }) }),
    headers: { 'content-type': 'application/json' },
  });
}

export function previewMessageFile(
  client: RequestCore,
  threadId: string,
  messageId: string,
  reference: number,
): Promise<BlobDownload> {
  // The reference is sent as a whole number that is not negative: 2.7 becomes 2, and -1 becomes 0.
  const ref = Math.max(0, Math.floor(reference));
  return client.requestBlob(`${messageFilePath(threadId, messageId)}?preview=1&ref=${ref}`);
}

function messageFilePath(threadId: string, messageId: string): string {
  // Both IDs are encoded, so that a slash in one of them cannot add a segment to the path.
  const [thread, message] = [threadId, messageId].map(encodeURIComponent);
  return `/api/threads/${thread}/messages/${message}/file`;
}
