/*
 * Lists, downloads and uploads files in the shared folder of a computer, which is either a server
 * reached by SFTP or a simulated one. The handlers work inside `withDisk`, which picks the disk
 * and turns unexpected errors into a 502. A download goes through `openFile`, which hands out the
 * stream while the connection behind it stays open.
 */
import { Readable } from 'node:stream';
import { finished } from 'node:stream/promises';
import { type Context, Hono } from 'hono';
import { ApiError, BadInput } from '../base/http/apiError';
import { readForm } from '../base/http/input';
import type { ApiEnv } from '../context';
import { simulatedDisk } from '../integrations/computers/localDisk';
import { serverDisk } from '../integrations/computers/serverDisk';
import { withSftp } from '../integrations/computers/serverFiles';
import {
  addSharedFile,
  type Disk,
  listSharedFolder,
  readSharedFile,
} from '../integrations/computers/sharedFolder';
import { getLimits } from '../workspaces/settings/limits';
import { requireComputer } from './computerList';

const MB = 1024 * 1024;

/**
 * Calls `work` with the disk of the requested computer. A server stays connected until `work` is
 * done.
 */
async function withDisk<Result>(
  c: Context<ApiEnv>,
  work: (disk: Disk) => Promise<Result>,
): Promise<Result> {
  const { w, simulated, server } = requireComputer(c);
  if (simulated?.isAsleep) throw new ApiError(503, 'computer_asleep', 'This computer is asleep.');
  try {
    // The `await` is needed. Without it the promise would leave the `try` block, and a failed
    // connection would bypass the `catch` below.
    if (server) return await withSftp(server, w.shutdownSignal, (files) => work(serverDisk(files)));
    return await work(simulatedDisk(w, simulated));
  } catch (error) {
    // These errors already have a status and a code, which a 502 would hide.
    if (error instanceof ApiError) throw error;
    const reason = error instanceof Error ? error.message : '';
    throw new ApiError(502, 'folder_unavailable', `The shared folder cannot be used: ${reason}`);
  }
}

/**
 * Resolves as soon as the file is open. The computer stays connected until the whole file has
 * been sent.
 */
const openFile = (c: Context<ApiEnv>, path: string) =>
  new Promise<Awaited<ReturnType<typeof readSharedFile>>>((resolve, reject) => {
    withDisk(c, async (disk) => {
      const file = await readSharedFile(disk, path);
      resolve(file);
      // Keeps `work` running until the stream ends or fails, since returning would disconnect the
      // server in the middle of the file. A failure here comes after `resolve`, so `reject` no
      // longer has an effect and the reader notices it only by the stream.
      await finished(file.content);
    }).catch(reject);
  });

export const sharedFolders = new Hono<ApiEnv>()
  .get('/computers/:id/files', async (c) => {
    const { path = '', download } = c.req.query();
    // Any non-empty value asks for the file itself, even '0'.
    if (!download)
      return c.json({ items: await withDisk(c, (disk) => listSharedFolder(disk, path)) });
    const { size, content } = await openFile(c, path);
    // Only the last part of the path is offered as the name, encoded as `filename*` requires:
    // 'trips/my plan.txt' gives 'my%20plan.txt'.
    const name = encodeURIComponent(path.split('/').at(-1) ?? '');
    return c.body(Readable.toWeb(content) as ReadableStream, 200, {
      'content-type': 'application/octet-stream',
      'content-length': String(size),
      'content-disposition': `attachment; filename*=UTF-8''${name}`,
      'cache-control': 'no-store',
    });
  })
  .post('/computers/:id/files', async (c) => {
    const form = await readForm(c, getLimits(c.var.workspace).maxFileSizeMb * MB);
    const file = form?.get('file');
    const path = form?.get('path') ?? '';
    // A form field can hold text or a file, so the kind of both fields is checked.
    if (!(file instanceof File) || typeof path !== 'string')
      throw new BadInput('file', 'is missing');
    const content = new Uint8Array(await file.arrayBuffer());
    const name = await withDisk(c, (disk) =>
      addSharedFile(disk, path, { name: file.name, content }),
    );
    return c.json({ name }, 201);
  });
