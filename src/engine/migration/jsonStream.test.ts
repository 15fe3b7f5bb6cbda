/*
 * Feeds JSON text to the item parser in byte chunks of chosen sizes and compares the parsed
 * objects with the originals. One test uses the parser directly, since the stream yields only
 * items and drops the remaining document.
 */
import { expect, test } from 'vitest';
import { JsonItemParser, streamJsonItems } from './jsonStream';

const bytes = (text: string) => new TextEncoder().encode(text);

async function* inPieces(text: string, length: number) {
  const whole = bytes(text);
  for (let at = 0; at < whole.length; at += length) yield whole.subarray(at, at + length);
}

async function itemsOf(text: string, length: number, ...lists: string[]) {
  const items = [];
  for await (const item of streamJsonItems(inPieces(text, length), ...lists)) items.push(item);
  return items;
}

/**
 * Braces and escaped quotes inside strings must not change the nesting depth, and the inner
 * "chats" list must stay part of its item.
 */
const tricky = [
  { text: 'A "quoted" } brace and a \\ at the end \\', list: [1, { chats: [{ a: 1 }] }] },
  { 'key "}': 'ж 🌿', empty: {}, none: [] },
];

test.each([1, 2, 7, 10_000])(
  'reads the objects of a list from chunks of %i bytes',
  async (length) => {
    expect(await itemsOf(JSON.stringify(tricky), length, '')).toEqual(tricky);
    const inside = JSON.stringify({ first: [{ no: 1 }], chats: tricky, last: 'chats' }, null, 2);
    expect(await itemsOf(inside, length, 'chats')).toEqual(tricky);
  },
);

test('returns the rest of the JSON with item numbers in place of the list items', () => {
  const parser = new JsonItemParser(['chats']);
  // Numbering runs on across both lists: the tricky objects become 0 and 1, and the empty object
  // becomes 2, while 5 and "chats" stay.
  const text = JSON.stringify({ a: { chats: tricky, b: 'x' }, c: [{ chats: [{}, 5, 'chats'] }] });
  expect(parser.write(bytes(text))).toHaveLength(3);
  expect(parser.end()).toEqual({ a: { chats: [0, 1], b: 'x' }, c: [{ chats: [2, 5, 'chats'] }] });
});

// The first case yields its object before the leftover "[0," fails at the end.
test.each(['[{"a":1},', '[{"a":1} {"b":2}]', '[{"a":1', 'plain words', '[{a:1}]'])(
  'rejects the invalid JSON %s',
  async (text) => {
    await expect(itemsOf(text, 3, '')).rejects.toThrow(SyntaxError);
  },
);
