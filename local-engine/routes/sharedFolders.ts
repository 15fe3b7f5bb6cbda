import { Readable } from 'node:stream';
import { finished } from 'node:stream/promises';
import { type Context, Hono } from 'hono';
import { readBody } from '../base/http/input';
import { BadInput, Refusal } from '../base/http/refusal';
import type { ApiEnv } from '../context';
import { limitsOf } from '../homes/settings/limits';
import { playedDisk } from '../reach/computers/playedDisk';
import { serverDisk } from '../reach/computers/serverDisk';
import { withFiles } from '../reach/computers/serverFiles';
import { addShared, type Disk, listShared, readShared } from '../reach/computers/sharedFolder';
import { findComputer } from './computerList';

const MB = 1024 * 1024;

/** Works with the disk of the computer that is asked for. A server is connected meanwhile. */
async function withDisk<Result>(
  c: Context<ApiEnv>,
  work: (disk: Disk) => Promise<Result>,
): Promise<Result> {
  const { w, played, server } = findComputer(c);
  if (played?.isAsleep) throw new Refusal(503, 'computer_asleep', 'This computer is asleep.');
  try {
    if (server) return await withFiles(server, w.ending, (files) => work(serverDisk(files)));
    return await work(playedDisk(w, played));
  } catch (error) {
    if (error instanceof Refusal) throw error;
    const reason = error instanceof Error ? error.message : '';
    throw new Refusal(502, 'folder_unavailable', `The shared folder cannot be used: ${reason}`);
  }
}

/** Answers as soon as the file is open; its computer stays connected until it has been sent. */
const openFile = (c: Context<ApiEnv>, path: string) =>
  new Promise<Awaited<ReturnType<typeof readShared>>>((resolve, reject) => {
    withDisk(c, async (disk) => {
      const file = await readShared(disk, path);
      resolve(file);
      await finished(file.content);
    }).catch(reject);
  });

/** The folder that a computer shares with its user. */
export const sharedFolders = new Hono<ApiEnv>()
  .get('/computers/:id/files', async (c) => {
    const { path = '', download } = c.req.query();
    if (!download) return c.json({ items: await withDisk(c, (disk) => listShared(disk, path)) });
    const { size, content } = await openFile(c, path);
    const name = encodeURIComponent(path.split('/').at(-1) ?? '');
    return c.body(Readable.toWeb(content) as ReadableStream, 200, {
      'content-type': 'application/octet-stream',
      'content-length': String(size),
      'content-disposition': `attachment; filename*=UTF-8''${name}`,
      'cache-control': 'no-store',
    });
  })
  .post('/computers/:id/files', async (c) => {
    const body = await readBody(c, limitsOf(c.var.workspace).maxFileSizeMb * MB);
    const type = c.req.header('content-type') ?? '';
    const form = await new Response(new Uint8Array(body), { headers: { 'content-type': type } })
      .formData()
      .catch(() => null);
    const file = form?.get('file');
    const path = form?.get('path') ?? '';
    if (!(file instanceof File) || typeof path !== 'string')
      throw new BadInput('file', 'is missing');
    const content = new Uint8Array(await file.arrayBuffer());
    const name = await withDisk(c, (disk) => addShared(disk, path, { name: file.name, content }));
    return c.json({ name }, 201);
  });
