import { expect, it } from 'vitest';
import { looksLikeSecret, redactedParamRows, redactUrlForDisplay } from './redact';

const random = 'k3yk3yk3yk3yk3yk3yk3yk3yk3yk3yk3yk3yk3y1';
const uuid = '123e4567-e89b-12d3-a456-426614174000';

it.each([
  [' sk-abc', true],
  ['ghp_abc', true],
  ['xoxb-1-2', true],
  ['Bearer abc', true],
  ['eyJhbGciOiJI.e30.x', true],
  ['TOLVA_CM_TODOIST', true],
  ['VAULT:linked', true],
  [random, true],
  [uuid, false],
  [random.replaceAll(/\d/g, 'x'), false],
  ['A sentence with 32 and more characters in it', false],
  ['sketch', false],
])('decides whether %j looks like a secret: %s', (text, expected) => {
  expect(looksLikeSecret(text)).toBe(expected);
});

it('hides secrets in the parameters, and marks values that were shortened', () => {
  expect(
    redactedParamRows({
      access_token: { value: 1 },
      pin: 1234,
      shipping: 'express',
      to: 'anna.ek@mail.example',
      count: 0,
      none: null,
      nested: [{ apiKey: 'x', note: 'sk-1' }],
      long: 'a b'.repeat(1000),
    }),
  ).toEqual([
    { key: 'access_token', value: '••••' },
    { key: 'pin', value: '••••' },
    { key: 'shipping', value: 'express' },
    { key: 'to', value: 'an•••@mail.example' },
    { key: 'count', value: '0' },
    { key: 'none', value: 'null' },
    { key: 'nested', value: '[{"apiKey":"••••","note":"••••"}]' },
    { key: 'long', value: `${'a b'.repeat(1000).slice(0, 2000)}…` },
  ]);
  const many = Object.fromEntries(Array.from({ length: 61 }, (_, index) => [`f${index}`, index]));
  expect(redactedParamRows(many).slice(-2)).toEqual([
    { key: 'f59', value: '59' },
    { key: '…', value: '…' },
  ]);
  expect(redactedParamRows(Array.from({ length: 51 }, () => 1))[0]?.value).toMatch(/,1,"…"\]$/);
  expect([undefined, null, 'text', 7].map(redactedParamRows)).toEqual([
    [],
    [],
    [{ key: '—', value: 'text' }],
    [{ key: '—', value: '7' }],
  ]);
});

it.each([
  ['', ''],
  [
    `https://ann:pass@api.example:8443/v1/${random}/${uuid}/caf%C3%A9?q=a+b&key_token=1&mail=anna%40x.example#${random}`,
    `https://api.example:8443/v1/••••/${uuid}/café?q=a b&key_token=••••&mail=an•••@x.example#••••`,
  ],
  ['https://api.example/100%', 'https://api.example/100%'],
  [
    'api.example/v1?api_key=abc&to=anna@x.example',
    'api.example/v1?api_key=••••&to=an•••@x.example',
  ],
])('hides secrets in the address %s', (address, expected) => {
  expect(redactUrlForDisplay(address)).toBe(expected);
});
