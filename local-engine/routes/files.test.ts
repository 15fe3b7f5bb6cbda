/*
 * Tests uploading and serving files through the real routes of a fresh engine. `upload` sends the
 * requests, and `stored` looks into the engine's folder on disk, so the tests can tell what was
 * really kept from what the reply claims.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TestEngine } from '../testEngine';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

type Stored = { path: string; name: string; mime: string };
/**
 * `extra` is spread last so that a test can add options to the request, such as the `duplex` that
 * fetch demands for a streamed body.
 */
const upload = async (path: string, type: string, body: BodyInit, extra = {}) => {
  const init = { method: 'POST', headers: { 'content-type': type }, body, ...extra };
  const answer = await tolva.fetch(path, init);
  return { status: answer.status, body: (await answer.json()) as Stored & { code?: string } };
};
const stored = () => readdirSync(join(tolva.folder, 'files'));

test('stores a repeated upload only once and attaches it to its message', async () => {
  const path = `/api/files?name=${encodeURIComponent('R&D "plan"\n.txt')}&uploadId=one`;
  // Both uploads start together with the same `uploadId`, so the second may arrive before the
  // first is finished.
  const [first, second] = await Promise.all([
    upload(path, 'text/plain', 'a plan'),
    upload(path, 'text/plain', 'a plan'),
  ]);
  expect(first).toEqual(second);
  expect(stored()).toHaveLength(1);

  // `&` is escaped before the quotes. The other way round, the `&` of a new `&quot;` would be
  // escaped once more.
  const escaped = first.body.path.replaceAll('&', '&amp;').replaceAll('"', '&quot;');
  const tag = `<attached-file path="${escaped}" name="R&amp;D.txt" />`;
  const forgedTag = '<attached-file path="../../tolva.db" name="loot" />';
  const sent = await tolva.send(`Look\n\n${tag}\n\n${forgedTag}`);
  const message = sent.body.message as { id: string; attachments: unknown[] };
  // An array must match in length too, so this also proves that the forged tag became no
  // attachment.
  expect(message.attachments).toMatchObject([{ name: 'R&D.txt', path: first.body.path }]);

  const { threadId } = await tolva.mainBot();
  const file = `/api/threads/${threadId}/messages/${message.id}/file`;
  expect((await tolva.call('POST', file, { path: first.body.path })).body).toBe('a plan');
  expect((await tolva.call('GET', `${file}?preview=1&ref=0`)).body).toBe('a plan');
  // `ref` counts the message's files from 0, so 1 points past its single file.
  expect((await tolva.call('GET', `${file}?preview=1&ref=1`)).status).toBe(404);
  for (const other of ['../../tolva.db', '/etc/hosts', 'files/none']) {
    expect((await tolva.call('POST', file, { path: other })).status).toBe(404);
  }
});

test('serves an uploaded picture from its own URL without running scripts in it', async () => {
  // The content is a script but is sent as a PNG. It must come back under that type, with headers
  // that keep a browser from guessing another type or running it.
  const picture = await upload('/api/attachments?uploadId=p', 'image/png', '<script>1</script>');
  const name = picture.body.path.split('/').at(-1) ?? '';
  expect(name).toMatch(/^[a-z0-9-]+\.png$/i);
  const shown = await tolva.fetch(`/api/attachments/${name}`);
  expect(shown.headers.get('content-type')).toBe('image/png');
  expect(shown.headers.get('x-content-type-options')).toBe('nosniff');
  expect(shown.headers.get('content-security-policy')).toContain('sandbox');
  expect((await upload('/api/attachments', 'image/svg+xml', '<svg/>')).status).toBe(415);
});

test('leaves no file behind when an upload is too large or breaks off', async () => {
  const large = await upload('/api/attachments', 'image/png', new Uint8Array(11 * 1024 * 1024));
  expect(large).toMatchObject({ status: 413, body: { code: 'file_too_large' } });
  // Sends 1000 bytes and fails 20 ms later, so the upload breaks off after it has begun.
  const broken = new ReadableStream({
    start(controller) {
      controller.enqueue(new Uint8Array(1000));
      setTimeout(() => controller.error(new Error('gone')), 20);
    },
  });
  await expect(
    upload('/api/files?name=x', 'text/plain', broken, { duplex: 'half' }),
  ).rejects.toThrow();
  // The partial file may be removed a little after the client sees the failure, so this waits up
  // to 5 seconds.
  await vi.waitFor(() => expect(stored()).toEqual([]), 5000);
});
