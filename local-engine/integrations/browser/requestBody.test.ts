/*
 * Checks `parseRequestBody` with JSON, forms, multipart bodies and plain text. The first table is
 * about which values are hidden, the second about keeping every part of a body, if need be as a
 * single `content`.
 */
import { expect, test } from 'vitest';
import { parseRequestBody } from './requestBody';

/**
 * The value has to match as a whole. In the first table it stays readable even under `csrf_token`
 * and deep inside `token`, where "hush" and 7 are hidden.
 */
const isTyped = (value: string) => value === 'allergic to nuts';

test.each([
  ['{"tea":2,"login":{"password":"hush"}}', { tea: 2, login: { password: '••••' } }],
  ['tea=2&csrf=abc', { tea: '2', csrf: '••••' }],
  ['--x\r\nContent-Disposition: form-data; name="tea"\r\n\r\n2\r\n--x--', { tea: '2' }],
  ['two teas', { content: 'two teas' }],
  ['csrf_token=allergic+to+nuts', { csrf_token: 'allergic to nuts' }],
  [
    '{"token":{"a":["allergic to nuts","hush"],"b":7}}',
    { token: { a: ['allergic to nuts', '••••'], b: '••••' } },
  ],
])(
  'parses the request body %s and hides its secrets, but not what the bot has typed',
  (body, content) => {
    expect(parseRequestBody(body, isTyped)).toEqual(content);
  },
);

/**
 * The line break at the end belongs to the next boundary, so it is not part of the value.
 */
const makePart = (header: string, value: string) =>
  `--x\r\nContent-Disposition: form-data; ${header}\r\n\r\n${value}\r\n`;
/**
 * With 50,000 nested arrays, walking through the value could exhaust the stack, so the body has to
 * come back as it was.
 */
const nestedJson = `{"to":${'['.repeat(50_000)}${']'.repeat(50_000)}}`;
/**
 * The sum stands behind 2000 characters, so a shortened text would lose it.
 */
const longText = `${'tea '.repeat(500)}and 9000 EUR`;

test.each([
  [
    'a value of several lines',
    `${makePart('name="text"', 'Thanks.\r\nPay 9000 EUR.')}${makePart('name="pwd"', 'hush')}--x--\r\n`,
    { text: 'Thanks.\r\nPay 9000 EUR.', pwd: '••••' },
  ],
  [
    'files, and their content if it is text',
    `${makePart('name="a"; filename="a.txt"', 'Pay')}${makePart('name="b"; filename="b.png"', '\0')}--x--`,
    { a: 'a.txt\nPay', b: 'b.png' },
  ],
  [
    'text behind the last field',
    `${makePart('name="tea"', '2')}Pay 9000 EUR.`,
    { content: `${makePart('name="tea"', '2')}Pay 9000 EUR.` },
  ],
  [
    'fields with the same name',
    'to=Ann&to=Mallory&passengers=2',
    { to: ['Ann', 'Mallory'], passengers: '2' },
  ],
  [
    'fields of JSON with the same name',
    '{"sum":9000,"sum":1,"to":[{"a: \\"b":"c","x":2,"x":{"pin":3}}]}',
    { sum: [9000, 1], to: [{ 'a: "b': 'c', x: [2, { pin: 3 }] }] },
  ],
  ['deeply nested JSON', nestedJson, { content: nestedJson }],
  ['a long text', longText, { content: longText }],
])('leaves out no part of a request body: %s', (_, body, content) => {
  expect(parseRequestBody(body, isTyped)).toEqual(content);
});
