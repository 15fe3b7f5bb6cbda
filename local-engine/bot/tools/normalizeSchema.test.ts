/*
 * Checks that tool schemas of many shapes become one plain object schema, and that huge or endless
 * ones stay small and quick to convert. The table compares whole results, while the tests after it
 * build inputs that would exhaust memory, the stack or time if a limit or a `Set` were missing.
 */
import { expect, test } from 'vitest';
import { expectSinglePass } from '../../../src/engine/testSpeed';
import { normalizeSchema, truncateDescription } from './normalizeSchema';

const text = { type: 'string' };
/**
 * Leaves out `required` if it is not given, as the converted schema does when no field is
 * required.
 */
const object = (properties: object, required?: string[]) => ({
  type: 'object',
  properties,
  ...(required && { required }),
});

// Each row has a name, the given schema and the expected one. With `oneOf`, only “b” is required
// by both alternatives. The recursive tree stops at its second reference, which leaves `{}`. Mixed
// enum values move into the description without null, while [1, 2] fits 'integer' and stays. The
// required “d” is dropped because no such property exists.
test.each<[string, object, object]>([
  ['an empty schema', {}, object({})],
  [
    'an array without an item type',
    { properties: { a: { type: 'array' } } },
    object({ a: { type: 'array', items: {} } }),
  ],
  [
    'an array with a type for each position',
    { properties: { a: { type: 'array', items: [text, { type: 'number' }] } } },
    object({ a: { type: 'array', items: { anyOf: [text, { type: 'number' }] } } }),
  ],
  [
    'a choice between objects (oneOf)',
    { oneOf: [object({ a: text, b: text }, ['a', 'b']), object({ b: text, c: text }, ['b'])] },
    object({ a: text, b: text, c: text }, ['b']),
  ],
  [
    'an object combined from several (allOf)',
    {
      allOf: [object({ a: text }, ['a']), { $ref: '#/$defs/b' }],
      $defs: { b: object({ b: text }) },
    },
    object({ a: text, b: text }, ['a']),
  ],
  [
    'a recursive type',
    {
      properties: { tree: { $ref: '#/definitions/tree' } },
      definitions: {
        tree: { description: 'A tree', properties: { next: { $ref: '#/definitions/tree' } } },
      },
    },
    object({ tree: { description: 'A tree', properties: { next: {} } } }),
  ],
  [
    'mixed enum values, an unknown type and a missing required field',
    {
      properties: {
        a: { enum: [1, 'auto', null] },
        b: { type: 'any' },
        c: { type: 'integer', enum: [1, 2] },
      },
      required: ['a', 'd'],
    },
    object(
      { a: { description: 'One of: 1, "auto"' }, b: {}, c: { type: 'integer', enum: [1, 2] } },
      ['a'],
    ),
  ],
  [
    'keywords of older JSON Schema drafts',
    {
      $schema: 'draft-04',
      properties: { a: { type: 'number', minimum: 0, exclusiveMinimum: true, required: true } },
    },
    object({ a: { type: 'number', minimum: 0 } }),
  ],
])('converts a tool schema for all providers: %s', (_, given, fitted) => {
  expect(normalizeSchema(given as Record<string, unknown>)).toEqual(fitted);
});

// Each of the 30 levels refers to the next one three times, which would give about 3^30 parts.
// After 2000 parts the rest becomes `{}`.
test('cuts a schema that would expand without end', () => {
  const names = Array.from({ length: 30 }, (_, index) => `level${index}`);
  const $defs = Object.fromEntries(
    names.map((name, index) => {
      const $ref = `#/$defs/${names[index + 1]}`;
      return [name, { properties: { a: { $ref }, b: { $ref }, c: { $ref } } }];
    }),
  );
  const given = { properties: { a: { $ref: '#/$defs/level0' } }, $defs };
  expect(JSON.stringify(normalizeSchema(given)).length).toBeLessThan(100_000);
});

// The description has 50,000 characters, so 1000 copies would make 50 million. The limit of one
// million is passed at the 20th reference: 19 fields keep the description, and the others become
// empty.
test('cuts a long definition that many fields use', () => {
  const names = Array.from({ length: 1000 }, (_, index) => `field${index}`);
  const fields = names.map((name) => [name, { $ref: '#/$defs/long' }]);
  const given = {
    properties: Object.fromEntries(fields),
    $defs: { long: { description: 'long '.repeat(10_000) } },
  };
  const fitted = normalizeSchema(given);
  // Fields over the limit lose their content but not their names, so the model can still use them.
  expect(Object.keys(fitted.properties ?? {})).toEqual(names);
  expect(JSON.stringify(fitted).length).toBeLessThan(2_000_000);
});

test('accepts any number of alternatives', () => {
  // Passing this many objects to a single `Object.assign()` call would overflow the stack.
  const anyOf = Array.from({ length: 200_000 }, () => ({}));
  expect(normalizeSchema({ anyOf })).toEqual(object({}));
});

test('compares long lists of required fields quickly', async () => {
  const required = Array.from({ length: 300_000 }, (_, index) => `field${index}`);
  const properties = Object.fromEntries(required.map((name) => [name, {}]));
  // The second list is reversed, so that searching it for each name would take about 45 billion
  // comparisons.
  const anyOf = [object(properties, required), object(properties, required.toReversed())];
  await expectSinglePass(() => normalizeSchema({ anyOf }));
});

test('truncates a long description after a whole word', () => {
  // The text has 1500 characters. The cut at 1022 leaves “Fi” of a word, which is removed with the
  // space before it; with “ …” the result has 1021.
  const shortened = truncateDescription('Finds letters. '.repeat(100));
  expect(shortened.length).toBeLessThanOrEqual(1024);
  expect(shortened).toMatch(/(Finds|letters\.) …$/);
});
