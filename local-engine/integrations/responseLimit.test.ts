/*
 * Streams made-up responses through `limitResponse` and checks whether they arrive whole or are
 * aborted. Each case lists its pieces, `read` turns them into a response body, and the outcome is
 * either the length of the received text or the message of the error from `fail`.
 */
import { expect, test } from 'vitest';
import { limitResponse } from './responseLimit';

const limits = { text: 1000, files: 2000, values: 200, fail: () => new Error('too much') };
const word = 'data: hello you\n';

/**
 * Each piece becomes a chunk of its own, so a case decides where an event or a value is split.
 */
const read = (type: string, pieces: string[]) => {
  const stream = new ReadableStream({
    start(controller) {
      for (const piece of pieces) controller.enqueue(new TextEncoder().encode(piece));
      controller.close();
    },
  });
  const answer = new Response(stream, { headers: { 'content-type': type } });
  return limitResponse(answer, limits)
    .text()
    .then(
      (text) => text.length,
      (error: Error) => error.message,
    );
};
const times = (count: number, ...pieces: string[]) => Array.from({ length: count }, () => pieces);
const events = 'text/event-stream; charset=utf-8';

// 500 events of 17 bytes pass with 8500, because the count starts again with each event. 400 file
// pieces of 10 bytes exceed the 2000 for files by another 2000, which is above the text limit of
// 1000.
test.each([
  ['many events', events, times(500, `${word}\n`), 8500],
  ['events that are split between chunks', events, times(500, word, '\n'), 8500],
  ['an endless event', events, times(500, word), 'too much'],
  ['many lines', 'application/x-ndjson', times(500, '{"a": 1}\n'), 4500],
  ['an endless line', 'application/x-ndjson', times(500, '{"a": 1}'), 'too much'],
  ['a long text within the limit', 'application/json', times(100, '{"a": 1}, '), 1000],
  ['a text above the limit', 'application/json', times(101, '{"a": 1}, '), 'too much'],
  ['a file inside JSON', 'application/json', [['{"data": "'], ...times(200, 'iVBORw0KGg')], 2010],
  ['a file inside JSON above the limit', 'application/json', times(400, 'iVBORw0KGg'), 'too much'],
  ['many short values', 'application/json', times(201, '0,'), 'too much'],
  ['names and values', 'application/json', times(101, '"":1,'), 'too much'],
  ['signs within a text', 'application/json', [['"\\"'], ...times(100, ',:'), ['"']], 204],
  ['many events with several values', events, times(90, 'data: {"a":1,"b":2}\n\n'), 1890],
  ['an audio file', 'audio/mpeg', times(250, 'a b "c" \\ '), 2500],
])('limits the size of a response: %s', async (_, type, pieces, expected) => {
  expect(await read(type, pieces.flat())).toBe(expected);
});
