import { expect, test } from 'vitest';
import { normalizeSchema, truncateDescription } from './normalizeSchema';

const text = { type: 'string' };
const object = (properties: object, required?: string[]) => ({
  type: 'object',
  properties,
  ...(required && { required }),
});

test.each<[string, object, object]>([
  ['nothing', {}, object({})],
  [
    'a list of anything',
    { properties: { a: { type: 'array' } } },
    object({ a: { type: 'array', items: {} } }),
  ],
  [
    'a list of two kinds, one after the other',
    { properties: { a: { type: 'array', items: [text, { type: 'number' }] } } },
    object({ a: { type: 'array', items: { anyOf: [text, { type: 'number' }] } } }),
  ],
  [
    'a choice of objects',
    { oneOf: [object({ a: text, b: text }, ['a', 'b']), object({ b: text, c: text }, ['b'])] },
    object({ a: text, b: text, c: text }, ['b']),
  ],
  [
    'an object made of several',
    {
      allOf: [object({ a: text }, ['a']), { $ref: '#/$defs/b' }],
      $defs: { b: object({ b: text }) },
    },
    object({ a: text, b: text }, ['a']),
  ],
  [
    'a thing that holds others of its kind',
    {
      properties: { tree: { $ref: '#/definitions/tree' } },
      definitions: {
        tree: { description: 'A tree', properties: { next: { $ref: '#/definitions/tree' } } },
      },
    },
    object({ tree: { description: 'A tree', properties: { next: {} } } }),
  ],
  [
    'values of several kinds, an unknown type, and a field that is not there',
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
    'words of older drafts',
    {
      $schema: 'draft-04',
      properties: { a: { type: 'number', minimum: 0, exclusiveMinimum: true, required: true } },
    },
    object({ a: { type: 'number', minimum: 0 } }),
  ],
])('converts a tool schema for all providers: %s', (_, given, fitted) => {
  expect(normalizeSchema(given as Record<string, unknown>)).toEqual(fitted);
});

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

test('truncates a long description after a whole word', () => {
  const fitted = truncateDescription('Finds letters. '.repeat(100));
  expect(fitted.length).toBeLessThanOrEqual(1024);
  expect(fitted).toMatch(/(Finds|letters\.) …$/);
});
