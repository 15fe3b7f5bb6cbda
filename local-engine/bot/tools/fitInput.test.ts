/*
 * Checks how the arguments of a call are fitted to the schema of a tool: words for a switch become
 * booleans, empty extras are dropped, other extras are refused, and an open schema lets everything
 * through.
 */
import { expect, test } from 'vitest';
import { fitInput } from './fitInput';

const schema = {
  type: 'object',
  properties: {
    path: { type: 'string' },
    recursive: { type: 'boolean' },
    filter: { type: 'object', properties: { day: { type: 'string' } } },
  },
  required: ['path'],
};

// The nested `month` stays although `filter` does not describe it, since names are only checked at
// the top level. Of the second call just `path` is left, and its 5 is not turned into text.
test.each([
  [
    { path: 'a', recursive: 'False', filter: { month: 5 } },
    { path: 'a', recursive: false, filter: { month: 5 } },
  ],
  [{ path: 5, recursive: '', cursor: null, tags: [] }, { path: 5 }],
])('a tool gets %j as %j', (input, expected) => {
  expect(fitInput(schema, input)).toEqual(expected);
});

test.each([
  [{ path: 'a', dry_run: true }, 'There is no argument “dry_run”. There are: path, recursive'],
  [{ path: 'a', recursive: 'no' }, '“recursive” is either true or false'],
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
