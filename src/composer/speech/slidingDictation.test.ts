/*
 * Drives a live dictation with synthetic audio against a simulated speech service, and checks both
 * the drafts and the requests. The tests push blocks of a fixed level and call tick themselves, so
 * no timer decides when audio is sent.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { appendDictation, SlidingDictation } from './slidingDictation';
import { simulateSttServer } from './testing/simulateSttServer';

afterEach(() => vi.useRealTimers());

test.each([
  ['Dear Ann,  ', '  hello ', 'Dear Ann, hello'],
  ['', ' hello ', 'hello'],
  ['Dear Ann ', ' ', 'Dear Ann'],
])('appends to %j the dictated text %j', (base, piece, text) => {
  expect(appendDictation(base, piece)).toBe(text);
});

const server = simulateSttServer();

const json = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status });
function dictate() {
  const drafts: string[] = [];
  const dictation = new SlidingDictation((draft) => drafts.push(draft));
  const speak = (seconds: number, level = 0.1) => {
    // A block of 1600 samples lasts 100 ms at 16 kHz, so ten blocks make one second.
    for (let i = 0; i < seconds * 10; i += 1) dictation.push(new Float32Array(1600).fill(level));
  };
  return { drafts, dictation, speak };
}

test('keeps the text of earlier audio when a live dictation grows long', async () => {
  const { drafts, dictation, speak } = dictate();
  const texts = ['one', 'two', 'three'];
  server.answer = () => json({ text: texts.shift() });
  // Nothing has been said yet, so this sends no request and uses up none of the replies.
  await dictation.tick();
  speak(2);
  await dictation.tick();
  // The window grows to 13 s, over the limit of 12 s. The next tick therefore commits "one" and
  // moves the window start to 2 - 1 = 1 s, which leaves 12 s to send.
  speak(11);
  await dictation.tick();
  // Silence is not sent.
  speak(3, 0);
  await dictation.tick();
  speak(1);
  await dictation.tick();
  expect(drafts).toEqual(['one', 'one two', 'one two three']);
  const secondsIn = (base64: unknown) => Math.floor((String(base64).length * 3) / 4 / 32_000);
  const sent = server.requests.map(({ body }) => [body.prompt, secondsIn(body.audioBase64)]);
  // Each window starts one second before the end of the committed text.
  expect(sent).toEqual([
    ['', 2],
    ['one', 12],
    ['one two', 5],
  ]);
  // An empty final transcript must not erase the draft, so finalize falls back to it.
  server.answer = () => json({ text: '' });
  expect(await dictation.finalize()).toEqual({ kind: 'ok', text: 'one two three' });
});

test('aborts a pending request for newer speech, but never two in a row', async () => {
  const { drafts, dictation, speak } = dictate();
  const replies: ((response: Response) => void)[] = [];
  const signals: AbortSignal[] = [];
  server.answer = (_, { signal }) =>
    new Promise((resolve, reject) => {
      replies.push(resolve);
      signals.push(signal as AbortSignal);
      signal?.addEventListener('abort', reject);
    });
  // The second tick aborts the first request. The third returns early, because the pending request
  // has itself replaced one.
  for (let i = 0; i < 3; i += 1) {
    speak(1);
    void dictation.tick();
  }
  expect(signals.map(({ aborted }) => aborted)).toEqual([true, false]);
  replies[1]?.(json({ text: 'slow' }));
  await vi.waitFor(() => expect(drafts).toEqual(['slow']));
  server.answer = () => json({}, 404);
  // No new speech is needed here: the third tick returned before it took the speech mark, so this
  // one still sends a request.
  await dictation.tick();
  expect(dictation.chunksDisabled).toBe(true);
});
