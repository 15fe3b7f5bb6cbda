// @vitest-environment jsdom

import { afterEach, describe, expect, it, vi } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { setOfflineMode } from '../client/requestCore';
import { stubFetch } from '../client/testing/stubFetch';
import { asRecord, asSentText } from '../records/coerce';
import type { Attachment } from '../records/types';
import { uploadAttachment } from './attachments';
import { attachmentUrl } from './attachmentUrl';
import { editMessageSeq65, forkFromMessageSeq65 } from './branches';
import { getDecisions579 } from './cards';
import { getThread } from './conversation';
import { getRoutines } from './routines';
import {
  cancelQueued579,
  interrupt579,
  sendFollowUp579,
  sendMessage,
  steerQueued579,
} from './sendMessage';
import { readThreadJob } from './threadJob';
import { createThread, exportThreadMarkdown, getThreadPage } from './threads';

const api = new EngineClient();
const photo: Attachment = { kind: 'image', path: '/data/a-1.png', name: 'a.png' };

// Offline mode is shared by the whole module. Without this reset, tests that run after the offline
// test would fail with status 0.
afterEach(() => setOfflineMode(false));

describe('sending a message', () => {
  it('sends the trimmed text, attachment tags and an idempotency key', async () => {
    const message = { id: 'm', role: 'user', text: 'Look' };
    // "yes" is not the boolean true, so the result must not report the message as queued.
    const sent = stubFetch({ body: { ok: true, message, queued: 'yes' } });
    const result = await sendMessage(api, 'b/1', 't', ' Look ', 's1', [photo]);
    expect(result).toMatchObject({ ok: true, threadId: 't', message: { id: 'm' } });
    expect(result).not.toHaveProperty('queued');
    expect(sent[0]?.path).toBe('/api/bots/b%2F1/messages');
    expect(sent[0]?.headers.get('idempotency-key')).toBe('s1');
    // The text loses its outer spaces, and an empty line separates it from the tag. The send ID is
    // in the body as well as in the header.
    expect(sent[0]?.body).toEqual({
      text: 'Look\n\n<attached-image path="/data/a-1.png" name="a.png" />',
      threadId: 't',
      sendId: 's1',
    });
  });

  it('escapes file names and paths in attachment tags without loss', async () => {
    // The names cover quotes and angle brackets, text that already looks escaped, line breaks with
    // a tab, and characters outside ASCII. An XML parser turns raw line breaks and tabs in
    // attributes into spaces, so they survive only as character references.
    const names = ['R&D "final" <2>.pdf', '&amp;quot;.txt', 'two\r\nlines\tand a tab', 'Отчёт 📈'];
    const sent = stubFetch({});
    const files = names.map((name) => ({ kind: 'file' as const, path: `/a/${name}`, name }));
    // With an empty text the message consists only of tags, so splitting it at empty lines gives
    // one tag for each file.
    await sendMessage(api, 'b', 't', '', 's', files);
    const text = asSentText(asRecord(sent[0]?.body).text);
    const tags = text.split('\n\n').map((tag) => {
      // A real XML parser reads the tags back, so the test checks the meaning and does not depend
      // on the way of escaping.
      const element = new DOMParser().parseFromString(tag, 'text/xml').documentElement;
      return [element.tagName, element.getAttribute('path'), element.getAttribute('name')];
    });
    expect(tags).toEqual(names.map((name) => ['attached-file', `/a/${name}`, name]));
  });

  it('sends the ID of the message that it replies to', async () => {
    const sent = stubFetch({ body: { ok: true, queued: true, queueId: 'q' } });
    await sendMessage(api, 'b', 't', 'a', 's', [], { replyToId: 'm1' });
    // A null reply ID has to leave the field out of the body, not send null.
    await sendMessage(api, 'b', 't', 'a', 's', [], { replyToId: null });
    const followUp = await sendFollowUp579(api, 'b', 't', 'a', 's', [], { replyToId: 'm2' });
    // The thread ID is not in the reply. It comes from the argument of the call.
    expect(followUp).toEqual({ ok: true, threadId: 't', queued: true, queueId: 'q' });
    const base = { text: 'a', threadId: 't', sendId: 's' };
    expect(sent.map(({ body }) => body)).toEqual([
      { ...base, replyToId: 'm1' },
      base,
      { ...base, followUp: 'queue', replyToId: 'm2' },
    ]);
  });
});

describe('calls that never reject', () => {
  // Statuses 404 and 405 mean that the engine does not offer the edit, and 409 that it is busy.
  // Any other failure, such as 500, sets neither flag, but its status is still returned.
  it.each([
    [404, { unsupported: true, busy: false }],
    [405, { unsupported: true, busy: false }],
    [409, { unsupported: false, busy: true }],
    [500, { unsupported: false, busy: false }],
  ])('report what status %i means for an edit', async (status, meaning) => {
    stubFetch({ status });
    const outcome = await editMessageSeq65(api, 'b', 't', 'm', ' new ', 's');
    expect(outcome).toEqual({ ok: false, status, ...meaning });
  });

  it('report an interrupt that the engine refused', async () => {
    // The replies are used in order: a refusal with status 200, a refusal with status 409, and a
    // success. The first shows that status 200 alone does not count as success.
    stubFetch({ body: { ok: false } }, { status: 409 }, { body: { ok: true } });
    expect(await interrupt579(api, 'b', 't')).toEqual({ ok: false, status: 200 });
    expect(await interrupt579(api, 'b', 't')).toEqual({ ok: false, status: 409 });
    expect(await interrupt579(api, 'b', 't')).toEqual({ ok: true, status: 200 });
  });

  // No HTTP response exists in this mode, so 0 stands in for the status and the promise still
  // resolves.
  it('resolve with status 0 in offline mode', async () => {
    setOfflineMode(true);
    expect(await cancelQueued579(api, 'b', 'q', 't')).toEqual({ ok: false, status: 0 });
    expect(await forkFromMessageSeq65(api, 'b', 't', 'm')).toMatchObject({ ok: false, status: 0 });
  });

  it('return the result of steering a queued message', async () => {
    const sent = stubFetch(
      { body: { steered: true } },
      { status: 404, body: { error: 'no such queued message' } },
    );
    expect(await steerQueued579(api, 'b', 'q', 't')).toEqual({
      ok: true,
      status: 200,
      steered: true,
    });
    // A refusal also resolves, and the error text of the engine is passed on to the caller.
    expect(await steerQueued579(api, 'b', 'q', 't')).toEqual({
      ok: false,
      status: 404,
      error: 'no such queued message',
    });
    expect(sent[0]).toMatchObject({ path: '/api/bots/b/queue/q/steer', body: { threadId: 't' } });
  });
});

describe('uploading a file', () => {
  // Overrides the size on the object, so a file of 100 MiB can be tested with one byte of content.
  const file = (type: string, size: number) =>
    Object.defineProperty(new File(['x'], 'my photo', { type }), 'size', { value: size });
  const MIB = 1024 * 1024;

  // Both sizes are exactly at the limit, which is still allowed. SVG goes to the general file
  // route and counts as a file although its type starts with "image/". That is why it may exceed
  // 10 MiB.
  it.each([
    ['image/PNG', 10 * MIB, '/api/attachments?uploadId=u', 'image'],
    ['image/svg+xml', 100 * MIB, '/api/files?name=my%20photo&uploadId=u', 'file'],
  ])('uploads %s unchanged up to its size limit', async (type, size, path, kind) => {
    const sent = stubFetch({ body: { path: '/stored' } });
    // File converts its type to lower case, so the expectations below read the type from the
    // upload and not from the table.
    const upload = file(type, size);
    expect(await uploadAttachment(api, upload, 'u')).toEqual({
      kind,
      name: 'my photo',
      path: '/stored',
      mime: upload.type,
    });
    expect(sent[0]?.path).toBe(path);
    // Compares identity, so the file must not be re-encoded or copied on the way.
    expect(sent[0]?.init.body).toBe(upload);
    expect(sent[0]?.headers.get('content-type')).toBe(upload.type);
    expect(sent[0]?.headers.get('idempotency-key')).toBe('u');
  });

  it('rejects a file that is too large or was not stored', async () => {
    const sent = stubFetch({});
    // One byte over the limit is enough. A file without a type falls under the larger limit.
    await expect(uploadAttachment(api, file('image/png', 10 * MIB + 1))).rejects.toThrow('10 MiB');
    await expect(uploadAttachment(api, file('', 100 * MIB + 1))).rejects.toThrow('100 MiB');
    // The size is checked before anything is sent, so no request may exist yet.
    expect(sent).toEqual([]);
    // This file is small enough to be sent, but the empty reply names no path, without which the
    // attachment could not be used.
    await expect(uploadAttachment(api, file('', 1))).rejects.toThrow('Upload returned no path');
  });
});

// Only the last part of the path is used, and a bare name works too. The extension may be in upper
// case. An underscore in the name, the extension ".jpeg" or a trailing slash gives null.
it.each([
  ['/data/ab-1.PNG', '/api/attachments/ab-1.PNG'],
  ['note.mp3', '/api/attachments/note.mp3'],
  ['/data/a_b.png', null],
  ['/data/a.jpeg', null],
  ['/data/a.png/', null],
])('builds the attachment URL of %s: %s', (path, url) => {
  expect(attachmentUrl(path)).toBe(url);
});

it('keeps query parameters within the limits of the engine', async () => {
  // A fixed clock makes the two values that depend on time predictable. For the routines,
  // 3,000,000,000 less 30 days (2,592,000,000 ms) gives 408,000,000.
  vi.spyOn(Date, 'now').mockReturnValue(3_000_000_000);
  const sent = stubFetch({ body: {} });
  await getThread(api, 't', false, 'm 1', true);
  // The limit of 500 is cut to 100. A null cursor and a blank search text are left out, while the
  // next call shows the default limit of 40 and a trimmed search text.
  await getThreadPage(api, 'b', 'open', null, '  ', 500);
  await getThreadPage(api, 'b', 'open', 'x', ' a&b ');
  // Limits are raised to at least 1 and rounded, so 0 becomes 1 and 2.6 becomes 3. The days of an
  // export are kept from 1 to 365 in the same way, except for "all".
  await getDecisions579(api, 0);
  await getDecisions579(api, 2.6);
  await exportThreadMarkdown(api, 't', 400);
  await exportThreadMarkdown(api, 't', 0.5);
  await exportThreadMarkdown(api, 't', 'all');
  await readThreadJob(api, 't');
  // Since 0 is a valid value, it has to be sent although it is falsy. The call before it, without
  // the argument, sends no query.
  await readThreadJob(api, 't', 0, { wait: 25_000, version: 'v' });
  await getRoutines(api);
  expect(sent.map(({ path }) => path)).toEqual([
    '/api/threads/t/messages?limit=100&before=m+1&_=3000000000',
    '/api/bots/b/threads?state=open&limit=100',
    '/api/bots/b/threads?state=open&limit=40&before=x&q=a%26b',
    '/api/decisions?limit=1',
    '/api/decisions?limit=3',
    '/api/tolva-export/thread/t?days=365',
    '/api/tolva-export/thread/t?days=1',
    '/api/tolva-export/thread/t?days=all',
    '/api/threads/t/job',
    '/api/threads/t/job?since=0&wait=25000&version=v',
    '/api/routines?since=408000000',
  ]);
  // A fresh read must also bypass the browser cache, in addition to the changing "_" parameter.
  expect(sent[0]?.init.cache).toBe('no-store');
});

it('reads a shared job with at most 100 valid nodes', async () => {
  const node = { id: 'n', botId: 'b', threadId: 't', status: 'running' };
  // Makes 151 entries, more than the 100 that are kept. The first has a status that must not show
  // up in the result.
  const nodes = [{ ...node, status: 'paused' }, ...Array.from({ length: 150 }, () => node)];
  stubFetch({ body: { version: 'a  b', nodes, needsInput: [{ id: '' }, { id: 'r' }] } });
  const job = await readThreadJob(api, 't');
  expect(job).toMatchObject({ since: 0, version: 'a  b', needsInput: [{ id: 'r' }] });
  expect(job.nodes).toHaveLength(100);
  // The node lacks a bot name, reply state and creation time, so defaults fill these fields.
  expect(job.nodes[0]).toEqual({ ...node, botName: 'Teammate', reply: 'none', createdAt: 0 });
});

it('reads the ID of a new thread from every response format', async () => {
  // In the first reply three IDs compete: the thread ID of the task wins over the task's own ID
  // and over the outer thread ID. The last reply has none, which gives null and no error.
  stubFetch(
    { body: { task: { threadId: 'a', id: 'x' }, threadId: 'y' } },
    { body: { task: { id: 'b' } } },
    { body: { threadId: 'c' } },
    { body: {} },
  );
  const ids = [];
  // The calls run one after another because the replies are handed out in order.
  for (let call = 0; call < 4; call += 1) ids.push(await createThread(api, 'b', 'New'));
  expect(ids).toEqual(['a', 'b', 'c', null]);
});
