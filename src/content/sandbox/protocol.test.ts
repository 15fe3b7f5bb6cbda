// @vitest-environment jsdom
import { describe, expect, test } from 'vitest';
import { validateSandboxMessage } from './protocol';
import { SANDBOX_ORIGIN } from './sandboxOrigin';
import { validateSandboxRequest } from './sandboxRequests';

/**
 * The nonce must equal the one that `canvas` puts into its messages, and the window must be the
 * `source` that `event` sets, or every case would be rejected before its own rule is reached.
 */
const frame = { window: window, nonce: 'N' };
/**
 * By default an event looks like one from a sandboxed page, whose opaque origin is reported as the
 * text "null". `change` is spread last, so a test can replace a single property.
 */
const event = (data: unknown, change = {}) => ({
  source: window,
  origin: 'null',
  data,
  ...change,
});
/**
 * Only r1 counts as a pending export, so a reply that names r2 has to be ignored.
 */
const receiveMessage = (data: unknown, change = {}) =>
  validateSandboxMessage(event(data, change), frame, new Set(['r1']));
/**
 * The fields come after the nonce, so a case may override it.
 */
const canvas = (type: string, fields = {}) => ({
  type: `tolva-canvas:${type}`,
  nonce: 'N',
  ...fields,
});

test('accepts messages only from its own frame', () => {
  const message = canvas('height', { height: 300 });
  // The nonce is checked but not passed on, which `toEqual` proves by refusing additional
  // properties.
  const accepted = { type: 'tolva-canvas:height', height: 300 };
  expect(receiveMessage(message)).toEqual(accepted);
  expect(receiveMessage(message, { origin: SANDBOX_ORIGIN })).toEqual(accepted);
  expect(receiveMessage(message, { origin: 'https://example.com' })).toBeNull();
  expect(receiveMessage(message, { source: null })).toBeNull();
  expect(receiveMessage({ ...message, nonce: 'other' })).toBeNull();
  // Here the source and the window of the frame are both null. They are equal, so only the
  // separate test for a null source rejects the message.
  expect(
    validateSandboxMessage(event(message, { source: null }), { ...frame, window: null }, new Set()),
  ).toBeNull();
  // None of these has a text as its type: two are no objects, one lacks the type and one has a
  // number there.
  for (const data of [null, 'text', {}, { type: 5 }]) expect(receiveMessage(data)).toBeNull();
});

/**
 * The smallest kind of picture the pattern accepts: the exact PNG prefix followed by at least one
 * base64 character. The table below also covers clamping, where 50 becomes 120 and 25000.4 becomes
 * 20000, and a reply whose nonce serves as its request ID although it differs from the nonce of
 * the frame.
 */
const png = 'data:image/png;base64,AAAA';
describe('messages from the frame', () => {
  test.each<[string, object, object | null]>([
    ['an invalid list of capabilities', { type: 'tolva-canvas:ready', caps: 'x' }, { caps: [] }],
    [
      'too many and invalid capabilities',
      { type: 'tolva-canvas:ready', caps: [1, ...Array(20).fill('a')] },
      { caps: Array(16).fill('a') },
    ],
    ['a height below the minimum', canvas('height', { height: 50 }), { height: 120 }],
    ['a height above the maximum', canvas('height', { height: 25000.4 }), { height: 20000 }],
    ['a height as text', canvas('height', { height: '300.4' }), { height: 300 }],
    ['an invalid height', canvas('height', { height: 'tall' }), null],
    ['an error', canvas('error', { message: ' a \n b ', line: '7' }), { message: 'a b', line: 7 }],
    ['an error without a message', canvas('error', { line: 0 }), { message: '', line: null }],
    ['a context as text', canvas('context', { text: 'hi' }), { context: 'hi' }],
    ['a context as data', canvas('context', { context: { a: 1 } }), { context: '{"a":1}' }],
    ['an empty context', canvas('context', { context: null, text: 'x' }), { context: '' }],
    ['a context above the length limit', canvas('context', { text: 'ы'.repeat(2500) }), null],
    [
      'a requested picture',
      canvas('png', { reqId: 'r1', dataUrl: png }),
      { reqId: 'r1', dataUrl: png },
    ],
    ['a picture that was not requested', canvas('png', { reqId: 'r2', dataUrl: png }), null],
    [
      'a picture in an unsupported format',
      canvas('png', { reqId: 'r1', dataUrl: 'data:image/gif;base64,AAAA' }),
      null,
    ],
    [
      'a nonce instead of a request ID',
      { type: 'tolva-canvas:png', nonce: 'r1', dataUrl: png },
      { reqId: 'r1' },
    ],
    [
      'an error instead of a picture',
      canvas('png', { reqId: 'r1', error: 'no' }),
      { type: 'tolva-canvas:export-error', message: 'no' },
    ],
    [
      'an export error without a message',
      canvas('export-error', { reqId: 'r1' }),
      { message: 'export failed' },
    ],
    [
      'a snapshot',
      canvas('snapshot', { reqId: 'r1', html: '<p>' }),
      { type: 'tolva-canvas:snapshot-html', html: '<p>' },
    ],
    ['an empty snapshot', canvas('snapshot', { reqId: 'r1', html: '' }), null],
    ['entries, which a page may not send', canvas('entries', { entries: { '#a': 'x' } }), null],
    ['an unknown type', canvas('render'), null],
  ])('validates a message with %s', (_, data, expected) => {
    const received = receiveMessage(data);
    // `toMatchObject` compares only the listed properties, so a row names just what its case is
    // about. A rejected message needs the separate check for null.
    if (expected) expect(received).toMatchObject(expected);
    else expect(received).toBeNull();
  });
});

/**
 * As JSON this is 81 characters long: 9 before the text, 70 of the text and 2 after it. The label
 * expected below keeps the first 60, which are those 9 and 51 letters, and adds an ellipsis, while
 * the value keeps the JSON in full.
 */
const long = { text: 'x'.repeat(70) };
// A label of its own comes first, and the payload steps in when the label is missing or empty. The
// payload 0 must give the label "0", so it may not be treated as absent, whereas a null payload
// gives no action at all.
test.each<[string, object, object | null]>([
  ['a label', { label: '  two   words ' }, { label: 'two words', value: null }],
  ['a label and data', { label: 'a', value: { b: 1 } }, { label: 'a', value: '{"b":1}' }],
  ['data above the length limit', { label: 'a', value: 'x'.repeat(2049) }, null],
  ['an empty label', { label: ' ' }, null],
  ['a text payload', { payload: 'go' }, { label: 'go', value: null }],
  ['a number payload', { label: '', payload: 0 }, { label: '0', value: null }],
  ['a null payload', { payload: null }, null],
  [
    'a payload with a label and a value',
    { payload: { label: 'a', value: 'v', b: 1 } },
    { label: 'a', value: 'v' },
  ],
  [
    'a payload with a label and other data',
    { payload: { label: 'a', b: 1 } },
    { label: 'a', value: '{"b":1}' },
  ],
  ['a payload with only a label', { payload: { label: 'a' } }, { label: 'a', value: null }],
  ['a short payload without a label', { payload: [1, 2] }, { label: '[1,2]', value: '[1,2]' }],
  [
    'a long payload without a label',
    { payload: long },
    { label: `{"text":"${'x'.repeat(51)}…`, value: JSON.stringify(long) },
  ],
])('validates an action with %s', (_, fields, expected) => {
  const received = receiveMessage(canvas('action', fields));
  // For a rejected action `expected` is null, and `&&` passes that null on instead of building an
  // object from it. Unlike the table above, this one compares the whole result.
  expect(received).toEqual(expected && { type: 'tolva-canvas:action', ...expected });
});

/**
 * Because `canvas` adds the right nonce and this adds a request ID, each row fails or passes by
 * its operation, key or value alone. The two rows about the ID and the nonce spread the result and
 * override them.
 */
const state = (fields: object) => canvas('state-req', { reqId: 'q', ...fields });
// Sizes are those of the JSON in bytes: 262,143 letters and two quotes make 262,145, which is
// refused. The BigInt `1n` has no JSON form. A set without a value stands for removal. Each "ы"
// takes two bytes, so 3000 of them are cut to 2048 to fit into 4096 bytes.
test.each<[string, object, object | null]>([
  ['an unknown operation', state({ op: 'drop' }), { error: 'bad-op' }],
  [
    'a key above the length limit',
    state({ op: 'get', key: 'k'.repeat(129) }),
    { error: 'bad-key' },
  ],
  ['a missing key', state({ op: 'set', value: 1 }), { error: 'bad-key' }],
  [
    'a value that is not valid JSON',
    state({ op: 'set', key: 'k', value: 1n }),
    { error: 'not-json' },
  ],
  [
    'a value above the size limit',
    state({ op: 'set', key: 'k', value: 'x'.repeat(262_143) }),
    { error: 'quota' },
  ],
  [
    'a text to store',
    state({ op: 'set', key: 'k', value: 'v' }),
    { op: 'set', key: 'k', value: '"v"' },
  ],
  ['a key to remove', state({ op: 'set', key: 'k' }), { op: 'set', value: null }],
  ['the operation to list all keys', state({ op: 'keys' }), { op: 'keys', key: null }],
  ['a missing request ID', { ...state({ op: 'keys' }), reqId: '' }, null],
  ['a wrong nonce', { ...state({ op: 'keys' }), nonce: 'x' }, null],
  [
    'a picked element',
    canvas('picked', {
      tag: 'MY-Tag!',
      selector: ' #a ',
      text: 'a\n b',
      outerHtml: 'ы'.repeat(3000),
    }),
    { picked: { tag: 'my-tag', selector: '#a', text: 'a b', outerHtml: 'ы'.repeat(2048) } },
  ],
  ['a selected element without a selector', canvas('picked', { tag: 'p', selector: ' ' }), null],
])('validates a request with %s', (_, data, expected) => {
  const request = validateSandboxRequest(event(data), frame);
  // A refusal is an object with an error, so it is matched like a valid request. Null is expected
  // only where the message cannot be answered or is not usable at all.
  if (expected) expect(request).toMatchObject(expected);
  else expect(request).toBeNull();
});
