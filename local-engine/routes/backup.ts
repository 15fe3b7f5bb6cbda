import { createReadStream, statSync } from 'node:fs';
import { Readable } from 'node:stream';
import { Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { withImportLock } from '../importing/importLock';

const MIN_PASSWORD_LENGTH = 12;
/**
 * The client sends this word after the user has typed it, to confirm that a backup replaces the
 * current data.
 */
const CONFIRMATION = 'RESTORE';

function readPassword(password: string): string {
  if (password.length >= MIN_PASSWORD_LENGTH) return password;
  throw new ApiError(400, 'short_password', 'The password needs at least 12 characters.');
}

export const backup = new Hono<ApiEnv>()
  .post('/workspace-backup/export-jobs/:id', async (c) => {
    const w = c.var.workspace;
    const password = readPassword((await readInput(c)).text('password', { mayBeBlank: true }));
    return c.json(await w.backups.start(w, c.req.param('id'), password), 202);
  })
  .get('/workspace-backup/export-jobs/:id', (c) => {
    const w = c.var.workspace;
    return c.json(w.backups.describe(w, c.req.param('id')));
  })
  .get('/workspace-backup/download/:id', (c) => {
    const w = c.var.workspace;
    const { path, filename } = w.backups.findArchive(w, c.req.param('id'));
    const content = Readable.toWeb(createReadStream(path)) as ReadableStream<Uint8Array>;
    return c.body(content, 200, {
      'content-type': 'application/octet-stream',
      'content-length': String(statSync(path).size),
      'content-disposition': `attachment; filename="${filename}"`,
      'cache-control': 'no-store',
    });
  })
  .post('/workspace-backup/upload', async (c) => {
    const w = c.var.workspace;
    const content = c.req.raw.body;
    if (!content) throw new ApiError(400, 'empty_file', 'This file is empty.');
    return c.json({ id: await w.backups.upload(w, content) }, 201);
  })
  .post('/workspace-backup/preview', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const password = input.text('password', { mayBeBlank: true });
    const found = await w.backups.preview(w, input.text('id'), password, c.req.raw.signal);
    return c.json({ ok: true, ...found });
  })
  .post('/workspace-backup/restore', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    if (input.text('confirmation') !== CONFIRMATION) {
      throw new ApiError(400, 'not_confirmed', 'Restoring was not confirmed.');
    }
    // An import would go on in the restored workspace, whose bots are others.
    await withImportLock(w, () => w.backups.restore(w, input.text('id')));
    return c.json({ ok: true });
  });
