import { expect, test } from 'vitest';
import { fitInput } from './fitInput';

const schema = {
  type: 'object',
  properties: {
    path: { type: 'string' },
    recursive: { type: 'boolean' },
    lines: { anyOf: [{ type: 'integer' }, { type: 'null' }] },
    tags: { type: 'array', items: { type: 'string' } },
    options: { $ref: '#/$defs/options' },
    anything: {},
  },
  required: ['path'],
  $defs: { options: { type: 'object', properties: { depth: { type: ['number', 'string'] } } } },
};

test.each([
  [
    { path: 'a', recursive: 'false', lines: '5' },
    { path: 'a', recursive: false, lines: 5 },
  ],
  [
    { path: 5, tags: '["a", 1]' },
    { path: '5', tags: ['a', '1'] },
  ],
  [
    { path: '', recursive: null, lines: null, cursor: null },
    { path: '', lines: null },
  ],
  [
    { path: 'a', options: '{"depth":"2"}' },
    { path: 'a', options: { depth: '2' } },
  ],
  [
    { path: { a: 1 }, anything: [{ b: null }] },
    { path: '{"a":1}', anything: [{ b: null }] },
  ],
])('a tool gets %j as %j', (input, expected) => {
  expect(fitInput(schema, input)).toEqual(expected);
});

test.each([
  [{ path: 'a', dry_run: true }, 'There is no argument “dry_run”. There are: path, recursive'],
  [{ path: 'a', options: { effect: 'None' } }, 'There is no argument “effect”. There are: depth'],
  [{ path: 'a', recursive: 'no' }, '“recursive” has another type here: boolean'],
  [{ path: 'a', lines: '12345678901234567890' }, '“lines” has another type here'],
  [{ path: null }, '“path” has another type here: string'],
])('a tool does not get %j', (input, message) => {
  expect(() => fitInput(schema, input)).toThrow(message);
});

test.each([
  [{}, { dry_run: true }],
  [{ properties: { a: {} }, additionalProperties: true }, { b: 'x' }],
  [{ properties: { a: {} }, additionalProperties: { type: 'string' } }, { b: 'x' }],
  [{ anyOf: [{ properties: { a: {} } }, { properties: { b: {} } }] }, { b: 'x' }],
])('a tool with the schema %j gets %j', (open, input) => {
  expect(fitInput(open, input)).toEqual(input);
});
