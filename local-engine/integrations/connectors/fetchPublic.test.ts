/*
 * Runs `fetchWithLookup` against a local HTTP server that picks its handler by path. The first
 * test makes the same requests with the built-in `fetch`, so a difference between the two shows up
 * as a failure. The others cover the idle timeout and aborting a response that has begun. All
 * tests share one server, which listens before the first and stops after the last.
 */
import { lookup } from 'node:dns';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { TestListener } from '../../base/http/testListener';
import { collectGarbage } from '../../base/testMemory';
import { fetchWithLookup } from './fetchPublic';

type Handler = (asked: IncomingMessage, answer: ServerResponse) => unknown;
/**
 * `/slow` sends its headers and one chunk but never ends, while `/silent` never answers, so a call
 * to it stays pending.
 */
const handlers: Record<string, Handler> = {
  '/echo': async (asked, answer) => {
    const { 'content-type': type, 'content-length': length, authorization } = asked.headers;
    const received = [asked.method, type, length, authorization, await text(asked)];
    answer.writeHead(201, { 'set-cookie': ['a=1', 'b=2'], location: '/new' });
    answer.end(JSON.stringify(received));
  },
  '/nothing': (_, answer) => answer.writeHead(204).end(),
  '/away': (_, answer) => answer.writeHead(302, { location: '/echo' }).end(),
  '/slow': (_, answer) => answer.write('first'),
  '/silent': () => {},
};

let server: TestListener;
beforeAll(async () => {
  const listener = createServer((asked, answer) => void handlers[asked.url ?? '']?.(asked, answer));
  server = await new TestListener(listener).listen();
});
afterAll(() => server.stop());

// `fetchPublic` replaces `fetch` for some users, so both must behave the same.
test.each([
  ['built-in fetch', fetch],
  ['fetchWithLookup', fetchWithLookup(lookup)],
])('sends requests and reads responses, streams and errors: %s', async (_, send) => {
  // `fetchWithLookup` rejects a literal local IP address before it connects. A host name goes to
  // `lookup` instead, which is unfiltered here.
  const at = (path: string) => server.url.replace('127.0.0.1', 'localhost') + path;
  const headers = { 'content-type': 'application/json', authorization: 'Bearer key' };
  const echo = await send(at('/echo'), { method: 'POST', headers, body: '{"a":"é"}' });
  expect([echo.status, echo.ok, echo.headers.getSetCookie()]).toEqual([201, true, ['a=1', 'b=2']]);
  // The length counts bytes: the body has 9 characters, but "é" takes two bytes in UTF-8.
  const expected = ['POST', 'application/json', '10', 'Bearer key', '{"a":"é"}'];
  expect(await echo.json()).toEqual(expected);

  const form = new FormData();
  form.set('file', new File(['sound'], 'speech.wav'));
  expect(await (await send(at('/echo'), { method: 'POST', body: form })).text()).toContain(
    'speech',
  );

  const nothing = await send(at('/nothing'));
  expect([nothing.status, await nothing.text()]).toEqual([204, '']);
  expect((await send(at('/away'), { redirect: 'manual' })).headers.get('location')).toBe('/echo');
  await expect(send(at('/away'), { redirect: 'error' })).rejects.toThrow(TypeError);
  await expect(send('http://localhost:1/')).rejects.toThrow(TypeError);

  // One signal covers both a body that is being read and a request without an answer. Both must
  // reject with this very object, not with a `TypeError` around it.
  const reason = new Error('enough');
  const stopper = new AbortController();
  const { signal } = stopper;
  const slow = await send(at('/slow'), { signal });
  const reader = slow.body?.getReader();
  expect(new TextDecoder().decode((await reader?.read())?.value)).toBe('first');
  const silent = send(at('/silent'), { signal });
  setImmediate(() => stopper.abort(reason));
  await expect(silent).rejects.toBe(reason);
  await expect(reader?.read()).rejects.toBe(reason);
});

test.each(['/silent', '/slow'])(
  'stops waiting for a server that no longer sends: %s',
  async (path) => {
    const address = server.url.replace('127.0.0.1', 'localhost') + path;
    // With a limit of 300 ms, `/silent` fails in the request itself and `/slow` only in `text()`.
    // Chaining them lets one promise report either.
    const reading = fetchWithLookup(lookup, 300)(address).then((answer) => answer.text());
    await expect(reading).rejects.toThrow();
  },
);

test('a response that has begun can be aborted, also after garbage collection', async () => {
  const stopper = new AbortController();
  const address = `${server.url.replace('127.0.0.1', 'localhost')}/slow`;
  const answer = await fetchWithLookup(lookup)(address, { signal: stopper.signal });
  // The expectation is attached before the abort, so the rejection already has a handler when it
  // occurs.
  const whole = expect(answer.text()).rejects.toThrow('enough');
  await collectGarbage();
  stopper.abort(new Error('enough'));
  await whole;
});
