/*
 * Takes in uploads and sends files back, both pictures and files of other types. Uploads go as a
 * stream through `upload` to `addFile`. Downloads look up a file by its path and end in
 * `sendFile`, except for pages extracted from a message, whose HTML is sent directly. The same
 * headers from `fileHeaders` go with both, so uploaded and extracted HTML is sandboxed alike.
 */
import { type Context, Hono } from 'hono';
import { isPicture, MAX_PICTURE_BYTES } from '../../src/engine/fileLimits';
import { ApiError, notFound } from '../base/http/apiError';
import { readInput } from '../base/http/input';
import type { ApiEnv, Workspace } from '../context';
import {
  addFile,
  findFileByPath,
  type StoredFile,
  storageLimit,
  usedBytes,
} from '../workspaces/files/files';
import { prepareImage } from '../workspaces/files/prepareImage';
import { listShownFiles } from '../workspaces/threads/attachments';
import { extractPages } from '../workspaces/threads/extractPages';
import { requireMessage } from '../workspaces/threads/messages';
import { requireThread } from '../workspaces/threads/threads';

/**
 * The name is percent-encoded, so `R&D.txt` is sent as `R%26D.txt` and cannot break the header.
 * Browsers may keep the content for a year without asking again, so what a URL delivers must not
 * change.
 */
const fileHeaders = (
  { name, mime, bytes }: Pick<StoredFile, 'name' | 'mime' | 'bytes'>,
  disposition: 'inline' | 'attachment',
) => ({
  'content-type': mime,
  'content-length': String(bytes),
  'content-disposition': `${disposition}; filename*=UTF-8''${encodeURIComponent(name)}`,
  // Prevents uploaded HTML from running as a page of the app.
  'content-security-policy': "sandbox; default-src 'none'",
  'cache-control': 'private, max-age=31536000, immutable',
});

export function sendFile(
  c: Context<ApiEnv>,
  file: StoredFile | undefined,
  disposition: 'inline' | 'attachment',
) {
  // A missing file and a file without readable content both end in the same 404. Callers can
  // therefore pass on the result of a lookup unchecked.
  const content = file && c.var.workspace.files.read(file.id);
  if (!content) throw notFound('file');
  return c.body(content, 200, fileHeaders(file, disposition));
}

/**
 * Drops parameters and case: `Text/Plain; charset=utf-8` becomes `text/plain`. A missing or
 * malformed header counts as unknown binary data.
 */
const getMimeType = (c: Context): string =>
  /^[\w.+-]+\/[\w.+-]+/.exec(c.req.header('content-type') ?? '')?.[0].toLowerCase() ??
  'application/octet-stream';

async function upload(
  c: Context<ApiEnv>,
  name: string,
  mime: string,
  maxBytes?: number,
  w = c.var.workspace,
) {
  const content = c.req.raw.body;
  if (!content) throw new ApiError(400, 'empty_file', 'This file is empty.');
  // The client's id lets `addFile` recognize a repeated upload. The query wins over the header.
  const uploadId = c.req.query('uploadId') ?? c.req.header('idempotency-key');
  return addFile(w, { name, mime, content, maxBytes, uploadId });
}

/** Stores an uploaded file under its own name, in the current workspace unless `w` is given. */
export async function receiveFile(c: Context<ApiEnv>, w?: Workspace) {
  // The name is cut to 240 characters, and an empty one becomes 'file'.
  const name = (c.req.query('name') ?? '').slice(0, 240) || 'file';
  const { path, name: stored, mime } = await upload(c, name, getMimeType(c), undefined, w);
  return c.json({ path, name: stored, mime }, 201);
}

export const files = new Hono<ApiEnv>()
  .post('/attachments', async (c) => {
    const mime = getMimeType(c);
    // This has to come before the name is made: `slice(6)` relies on a type that starts with
    // `image/` and turns `image/png` into `picture.png`.
    if (!isPicture(mime)) throw new ApiError(415, 'not_an_image', 'This is not a picture.');
    // The original name of the picture is not sent here. The client keeps it and adds it to the
    // message.
    const file = await upload(c, `picture.${mime.slice(6)}`, mime, MAX_PICTURE_BYTES);
    const { files: folder, accountId } = c.var.workspace;
    // This takes a while for large photos, and the user is still writing the message.
    void prepareImage(folder.pathOf(file.id), file, accountId);
    const { path } = file;
    return c.json({ path, mime }, 201);
  })
  .post('/files', (c) => receiveFile(c))
  .get('/attachments/:name', (c) => {
    // The URL carries just the last part of the stored path, so the folder is put back in front.
    const path = `attachments/${c.req.param('name')}`;
    return sendFile(c, findFileByPath(c.var.workspace, path), 'inline');
  })
  .get('/attachment-storage', (c) =>
    c.json({ usedBytes: usedBytes(c.var.workspace), maxBytes: storageLimit(c.var.workspace) }),
  )
  .get('/threads/:threadId/messages/:messageId/file', (c) => {
    const w = c.var.workspace;
    const { threadId, messageId } = c.req.param();
    const files = listShownFiles(requireMessage(w, threadId, messageId));
    // Without `ref` the first shown file is meant. An index past the end or an unreadable number
    // gives undefined and so a 404.
    const path = files[Number(c.req.query('ref') ?? 0)]?.path;
    return sendFile(c, path === undefined ? undefined : findFileByPath(w, path), 'inline');
  })
  .post('/threads/:threadId/messages/:messageId/file', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const { threadId, messageId } = c.req.param();
    const message = requireMessage(w, threadId, messageId);
    // Leading slashes are dropped, so `/attachments/x.png` finds `attachments/x.png`.
    const path = input.text('path', { max: 2000 }).replace(/^\/+/, '');
    // Pages are tried first because their HTML comes out of the message itself. Their length is
    // counted in bytes, as characters outside ASCII take more than one.
    const page = extractPages(message).find((made) => made.path === path);
    if (page) {
      const { html } = page;
      const name = `${page.name || 'page'}.html`;
      const file = { name, mime: 'text/html; charset=utf-8', bytes: Buffer.byteLength(html) };
      return c.body(html, 200, fileHeaders(file, 'attachment'));
    }
    const file = findFileByPath(w, path);
    const isGiven = message.attachments?.some((attachment) => attachment.path === file?.path);
    const isOfOtherBot = file?.botId && file.botId !== requireThread(w, threadId).botId;
    // Another bot's file is refused unless the message has it attached or the client sets the
    // flag. An unknown path gets past this check, since there is no file to have a bot, and then
    // ends as a 404 in `sendFile`.
    if (isOfOtherBot && !isGiven && !input.optionalFlag('allowOutsideWorkspace')) {
      throw new ApiError(403, 'outside_workspace', 'This file belongs to another bot.');
    }
    return sendFile(c, file, 'attachment');
  });
