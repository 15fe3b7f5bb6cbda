import { type Context, Hono } from 'hono';
import { readInput } from '../base/http/input';
import { notFound, Refusal } from '../base/http/refusal';
import type { ApiEnv, Workspace } from '../context';
import {
  addFile,
  findFileByPath,
  type StoredFile,
  storageSize,
  usedBytes,
} from '../homes/files/files';
import { madePages } from '../homes/threads/madePages';
import { findMessage } from '../homes/threads/messages';
import { findThread } from '../homes/threads/threads';

const MB = 1024 * 1024;
const IMAGE = /^image\/(png|jpeg|gif|webp)$/;

const headersOf = (
  { name, mime, bytes }: Pick<StoredFile, 'name' | 'mime' | 'bytes'>,
  place: 'inline' | 'attachment',
) => ({
  'content-type': mime,
  'content-length': String(bytes),
  'content-disposition': `${place}; filename*=UTF-8''${encodeURIComponent(name)}`,
  // Whatever the file holds, it never runs as a page of the app.
  'content-security-policy': "sandbox; default-src 'none'",
  'cache-control': 'private, max-age=31536000, immutable',
});

export function sendFile(
  c: Context<ApiEnv>,
  file: StoredFile | undefined,
  place: 'inline' | 'attachment',
) {
  const content = file && c.var.workspace.files.read(file.id);
  if (!content) throw notFound('file');
  return c.body(content, 200, headersOf(file, place));
}

const typeOf = (c: Context): string =>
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
  if (!content) throw new Refusal(400, 'empty_file', 'This file is empty.');
  const uploadId = c.req.query('uploadId') ?? c.req.header('idempotency-key');
  return addFile(w, { name, mime, content, maxBytes, uploadId });
}

/** Takes a file under its own name, into the home of whoever asks unless another is given. */
export async function takeFile(c: Context<ApiEnv>, w?: Workspace) {
  const name = (c.req.query('name') ?? '').slice(0, 240) || 'file';
  const { path, name: stored, mime } = await upload(c, name, typeOf(c), undefined, w);
  return c.json({ path, name: stored, mime }, 201);
}

export const files = new Hono<ApiEnv>()
  .post('/attachments', async (c) => {
    const mime = typeOf(c);
    if (!IMAGE.test(mime)) throw new Refusal(415, 'not_an_image', 'This is not a picture.');
    // Its own name does not come along: only the page that sends it knows that.
    const { path } = await upload(c, `picture.${mime.slice(6)}`, mime, 10 * MB);
    return c.json({ path, mime }, 201);
  })
  .post('/files', (c) => takeFile(c))
  .get('/attachments/:name', (c) => {
    const path = `attachments/${c.req.param('name')}`;
    return sendFile(c, findFileByPath(c.var.workspace, path), 'inline');
  })
  .get('/attachment-storage', (c) =>
    c.json({ usedBytes: usedBytes(c.var.workspace), maxBytes: storageSize(c.var.workspace) }),
  )
  .get('/threads/:threadId/messages/:messageId/file', (c) => {
    const w = c.var.workspace;
    const { threadId, messageId } = c.req.param();
    const { attachments = [] } = findMessage(w, threadId, messageId);
    const path = attachments[Number(c.req.query('ref') ?? 0)]?.path;
    return sendFile(c, path === undefined ? undefined : findFileByPath(w, path), 'inline');
  })
  .post('/threads/:threadId/messages/:messageId/file', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const { threadId, messageId } = c.req.param();
    const message = findMessage(w, threadId, messageId);
    const path = input.text('path', { max: 2000 }).replace(/^\/+/, '');
    const page = madePages(message).find((made) => made.path === path);
    if (page) {
      const { html } = page;
      const name = `${page.name || 'page'}.html`;
      const file = { name, mime: 'text/html; charset=utf-8', bytes: Buffer.byteLength(html) };
      return c.body(html, 200, headersOf(file, 'attachment'));
    }
    const file = findFileByPath(w, path);
    const isGiven = message.attachments?.some((attachment) => attachment.path === file?.path);
    const isOfOtherBot = file?.botId && file.botId !== findThread(w, threadId).botId;
    if (isOfOtherBot && !isGiven && !input.optionalFlag('allowOutsideWorkspace')) {
      throw new Refusal(403, 'outside_workspace', 'This file belongs to another bot.');
    }
    return sendFile(c, file, 'attachment');
  });
