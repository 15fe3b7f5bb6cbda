/*
 * Checks how the speech client turns HTTP answers, timeouts, cancellations and broken connections
 * into result kinds. A simulated server gives the answer that each test assigns and records the
 * requests, so the tests can also check what was sent, or that nothing was.
 */
import { afterEach, expect, test, vi } from 'vitest';
import {
  transcribeAudio,
  transcribeChunk,
  transcribeWavFallback,
  transcribeWithFallback,
} from './sttClient';
import { simulateSttServer } from './testing/simulateSttServer';

const server = simulateSttServer();

afterEach(() => vi.useRealTimers());

const json = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status });
const never = () => new Promise<Response>(() => {});
/**
 * The content begins like an Ogg file although the declared type is WebM. The fallback test
 * expects "audio/ogg" in the request, so the bytes win over the label.
 */
const audio = new Blob(['OggS and sound'], { type: 'audio/webm' });
const both = { primary: transcribeAudio, older: transcribeWavFallback };

// Status 413 means "too-large" only on the primary route; the older one reports it as a plain
// server error. A blank text or a number as the text counts as empty, even with status 200.
test.each([
  ['primary', { text: ' Hello. ' }, 200, { kind: 'ok', text: 'Hello.' }],
  ['primary', { text: ' ' }, 200, { kind: 'empty' }],
  ['primary', { text: 7 }, 200, { kind: 'empty' }],
  ['primary', {}, 413, { kind: 'too-large' }],
  ['older', {}, 413, { kind: 'server', status: 413 }],
  ['older', {}, 409, { kind: 'not-configured', status: 409 }],
  ['primary', {}, 501, { kind: 'missing-route', status: 501 }],
  ['primary', {}, 500, { kind: 'server', status: 500 }],
] as const)(
  'interprets the response of the %s route: %j with %i',
  async (route, body, status, result) => {
    server.answer = () => json(body, status);
    expect(await both[route](audio, {})).toEqual(result);
  },
);

test('distinguishes a timeout, a cancelled request and a network error', async () => {
  server.answer = never;
  expect(await transcribeAudio(audio, { timeoutMs: 5 })).toEqual({ kind: 'timeout' });
  const user = new AbortController();
  const waiting = transcribeAudio(audio, { signal: user.signal });
  // The timed-out call was the first request. Waiting for the second makes sure that the abort
  // hits a running request and not the check before sending.
  await vi.waitFor(() => expect(server.requests).toHaveLength(2));
  user.abort();
  expect(await waiting).toEqual({ kind: 'aborted' });
  server.answer = () => Promise.reject(new TypeError('Failed to fetch'));
  expect(await transcribeAudio(audio, {})).toEqual({ kind: 'network' });
  // Here the response itself arrives, and the failure comes only when its body is read.
  const brokenStream = new ReadableStream({
    start: (body) => body.error(new TypeError('Cut off')),
  });
  server.answer = () => new Response(brokenStream);
  expect(await transcribeAudio(audio, {})).toEqual({ kind: 'network' });
  server.answer = () => new Response('<html>');
  expect(await transcribeAudio(audio, {})).toEqual({ kind: 'empty' });
});

test('does not send audio over 10 MB', async () => {
  server.answer = () => json({ text: 'Hello.' });
  // Exactly 10 × 1024 × 1024 = 10,485,760 bytes are still accepted; the extra "x" makes it one
  // byte too many.
  const most = new Uint8Array(10 * 1024 * 1024);
  expect(await transcribeAudio(new Blob([most, 'x']), {})).toEqual({ kind: 'too-large' });
  expect(server.requests).toEqual([]);
  expect(await transcribeAudio(new Blob([most]), {})).toMatchObject({ kind: 'ok' });
});

test('uses the older route only if the primary one is missing', async () => {
  const getWav = vi.fn(async () => new Blob(['RIFF']));
  server.answer = (path) =>
    path === '/api/tts/transcribe' ? json({ text: 'Hello.' }) : json({}, 404);
  expect(await transcribeWithFallback(audio, getWav, {})).toMatchObject({
    kind: 'ok',
    route: 'tts',
  });
  expect(server.requests[0]?.body).toMatchObject({ mimeType: 'audio/ogg', language: 'auto' });
  // If the WAV cannot be made, the result keeps the 404 of the primary route, and the older route
  // is not called.
  getWav.mockRejectedValueOnce(new Error('No WAV'));
  expect(await transcribeWithFallback(audio, getWav, {})).toMatchObject({
    kind: 'fallback-unavailable',
    status: 404,
  });
  // A 500 shows that the route exists, so its error is returned without trying the older one.
  server.answer = () => json({}, 500);
  expect(await transcribeWithFallback(audio, getWav, {})).toMatchObject({ route: 'tolva-stt' });
});

test('sends an audio chunk with the end of the previous text as its prompt', async () => {
  server.answer = () => json({ text: 'And so on.' });
  const { signal } = new AbortController();
  const committed = 'x'.repeat(300);
  const chunk = await transcribeChunk(new ArrayBuffer(3), { seq: 4, committed, signal });
  expect(chunk).toEqual({ kind: 'ok', text: 'And so on.', seq: 4 });
  // Three zero bytes are 24 zero bits, or four Base64 groups of six, hence "AAAA". Of the 300
  // characters before the chunk, only the last 200 are sent.
  expect(server.requests[0]?.body).toEqual({
    audioBase64: 'AAAA',
    mimeType: 'audio/wav',
    language: 'auto',
    prompt: 'x'.repeat(200),
    seq: 4,
  });
});
