// @vitest-environment jsdom
import { describe, expect, test } from 'vitest';
import { validateSandboxMessage } from './protocol';
import { SANDBOX_ORIGIN } from './sandboxOrigin';
import { validateSandboxRequest } from './sandboxRequests';

const frame = { window: window, nonce: 'N' };
const event = (data: unknown, change = {}) => ({
  source: window,
  origin: 'null',
  data,
  ...change,
});
const hear = (data: unknown, change = {}) =>
  validateSandboxMessage(event(data, change), frame, new Set(['r1']));
const canvas = (type: string, fields = {}) => ({
  type: `tolva-canvas:${type}`,
  nonce: 'N',
  ...fields,
});

test('accepts messages only from its own frame', () => {
  const message = canvas('height', { height: 300 });
  const heard = { type: 'tolva-canvas:height', height: 300 };
  expect(hear(message)).toEqual(heard);
  expect(hear(message, { origin: SANDBOX_ORIGIN })).toEqual(heard);
  expect(hear(message, { origin: 'https://example.com' })).toBeNull();
  expect(hear(message, { source: null })).toBeNull();
  expect(hear({ ...message, nonce: 'other' })).toBeNull();
  expect(
    validateSandboxMessage(event(message, { source: null }), { ...frame, window: null }, new Set()),
  ).toBeNull();
  for (const data of [null, 'text', {}, { type: 5 }]) expect(hear(data)).toBeNull();
});

const png = 'data:image/png;base64,AAAA';
describe('messages from the frame', () => {
  test.each<[string, object, object | null]>([
    ['ready without a list', { type: 'tolva-canvas:ready', caps: 'x' }, { caps: [] }],
    [
      'ready with other values',
      { type: 'tolva-canvas:ready', caps: [1, ...Array(20).fill('a')] },
      { caps: Array(16).fill('a') },
    ],
    ['a low height', canvas('height', { height: 50 }), { height: 120 }],
    ['a height beyond all', canvas('height', { height: 25000.4 }), { height: 20000 }],
    ['a height in digits', canvas('height', { height: '300.4' }), { height: 300 }],
    ['no height', canvas('height', { height: 'tall' }), null],
    ['an error', canvas('error', { message: ' a \n b ', line: '7' }), { message: 'a b', line: 7 }],
    ['an empty error', canvas('error', { line: 0 }), { message: '', line: null }],
    ['a text context', canvas('context', { text: 'hi' }), { context: 'hi' }],
    ['a data context', canvas('context', { context: { a: 1 } }), { context: '{"a":1}' }],
    ['a cleared context', canvas('context', { context: null, text: 'x' }), { context: '' }],
    ['a long context', canvas('context', { text: 'ы'.repeat(2500) }), null],
    ['a picture', canvas('png', { reqId: 'r1', dataUrl: png }), { reqId: 'r1', dataUrl: png }],
    ['a picture nobody asked for', canvas('png', { reqId: 'r2', dataUrl: png }), null],
    [
      'a picture of another kind',
      canvas('png', { reqId: 'r1', dataUrl: 'data:image/gif;base64,AAAA' }),
      null,
    ],
    ['a reply by nonce', { type: 'tolva-canvas:png', nonce: 'r1', dataUrl: png }, { reqId: 'r1' }],
    [
      'a failed picture',
      canvas('png', { reqId: 'r1', error: 'no' }),
      { type: 'tolva-canvas:export-error', message: 'no' },
    ],
    [
      'a refusal without words',
      canvas('export-error', { reqId: 'r1' }),
      { message: 'export failed' },
    ],
    [
      'a copy',
      canvas('snapshot', { reqId: 'r1', html: '<p>' }),
      { type: 'tolva-canvas:snapshot-html', html: '<p>' },
    ],
    ['an empty copy', canvas('snapshot', { reqId: 'r1', html: '' }), null],
    ['what no page may say', canvas('entries', { entries: { '#a': 'x' } }), null],
    ['anything else', canvas('render'), null],
  ])('validates %s', (_, data, expected) => {
    const heard = hear(data);
    if (expected) expect(heard).toMatchObject(expected);
    else expect(heard).toBeNull();
  });
});

const long = { text: 'x'.repeat(70) };
test.each<[string, object, object | null]>([
  ['label', { label: '  two   words ' }, { label: 'two words', value: null }],
  ['label and data', { label: 'a', value: { b: 1 } }, { label: 'a', value: '{"b":1}' }],
  ['too much data', { label: 'a', value: 'x'.repeat(2049) }, null],
  ['nothing', { label: ' ' }, null],
  ['text payload', { payload: 'go' }, { label: 'go', value: null }],
  ['number payload', { label: '', payload: 0 }, { label: '0', value: null }],
  ['null payload', { payload: null }, null],
  [
    'payload with label and value',
    { payload: { label: 'a', value: 'v', b: 1 } },
    { label: 'a', value: 'v' },
  ],
  [
    'payload with label and more',
    { payload: { label: 'a', b: 1 } },
    { label: 'a', value: '{"b":1}' },
  ],
  ['payload with label alone', { payload: { label: 'a' } }, { label: 'a', value: null }],
  ['short payload', { payload: [1, 2] }, { label: '[1,2]', value: '[1,2]' }],
  [
    'long payload',
    { payload: long },
    { label: `{"text":"${'x'.repeat(51)}…`, value: JSON.stringify(long) },
  ],
])('validates an action with %s', (_, fields, expected) => {
  const heard = hear(canvas('action', fields));
  expect(heard).toEqual(expected && { type: 'tolva-canvas:action', ...expected });
});

const state = (fields: object) => canvas('state-req', { reqId: 'q', ...fields });
test.each<[string, object, object | null]>([
  ['another operation', state({ op: 'drop' }), { error: 'bad-op' }],
  ['a long key', state({ op: 'get', key: 'k'.repeat(129) }), { error: 'bad-key' }],
  ['no key', state({ op: 'set', value: 1 }), { error: 'bad-key' }],
  ['a value without JSON', state({ op: 'set', key: 'k', value: 1n }), { error: 'not-json' }],
  ['a large value', state({ op: 'set', key: 'k', value: 'x'.repeat(262_143) }), { error: 'quota' }],
  ['a text', state({ op: 'set', key: 'k', value: 'v' }), { op: 'set', key: 'k', value: '"v"' }],
  ['a removal', state({ op: 'set', key: 'k' }), { op: 'set', value: null }],
  ['the keys', state({ op: 'keys' }), { op: 'keys', key: null }],
  ['no id', { ...state({ op: 'keys' }), reqId: '' }, null],
  ['a foreign nonce', { ...state({ op: 'keys' }), nonce: 'x' }, null],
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
  ['an element that cannot be found', canvas('picked', { tag: 'p', selector: ' ' }), null],
])('validates a request with %s', (_, data, expected) => {
  const request = validateSandboxRequest(event(data), frame);
  if (expected) expect(request).toMatchObject(expected);
  else expect(request).toBeNull();
});
