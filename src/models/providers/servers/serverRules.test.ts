/*
 * Checks the pure rules behind the server settings: header payloads, local addresses, key names,
 * model lists and key prefixes.
 */
import { expect, it } from 'vitest';
import {
  customHeadersPayload,
  isLocalModelUrl,
  needsCloudKeyPrefixWarning,
  normalizeOpenCodeKeyName,
  parseModelLines,
} from './serverRules';

it('keeps the saved value of an empty secret header, and drops rows without a name', () => {
  const row = { name: ' X-Key ', value: '', secret: true, configured: true };
  // The same row in four forms: a saved secret left empty, a secret with a new value, a blank
  // name, and a row that is no longer secret. The last one sends its empty value, because
  // `keepExisting` is meant for secrets only.
  const rows = [row, { ...row, value: 'new' }, { ...row, name: ' ' }, { ...row, secret: false }];
  expect(customHeadersPayload(true, rows)).toEqual({
    enabled: true,
    headers: [
      { name: 'X-Key', keepExisting: true, required: true, secret: true },
      { name: 'X-Key', value: 'new', required: true, secret: true },
      { name: 'X-Key', value: '', required: true, secret: false },
    ],
  });
});

// A missing port is accepted, but 8080 is not one of the two known ports. In
// `localhost.example.com` the host goes on after `localhost`, so it doesn't match.
it.each([
  ['http://localhost:11434/v1', true],
  ['HTTPS://[::1]:1234', true],
  ['http://127.0.0.1', true],
  ['http://localhost:8080/v1', false],
  ['http://localhost.example.com/v1', false],
  [undefined, false],
])('recognizes %s as a local model server: %s', (url, isLocal) => {
  expect(isLocalModelUrl(url)).toBe(isLocal);
});

// A run of spaces or hyphens becomes one underscore. Names need 2 to 64 characters, so both `K`
// and 65 letters fail.
it.each([
  [' open-router  key', 'OPEN_ROUTER_KEY'],
  ['1KEY', null],
  ['K', null],
  ['K'.repeat(65), null],
  ['КЛЮЧ', null],
])('normalizes the variable name "%s": %s', (text, name) => {
  expect(normalizeOpenCodeKeyName(text)).toBe(name);
});

it('parses model lines in order without duplicates', () => {
  // The first `a` sets the position and the second is dropped. Trimming also removes the `\r` of a
  // Windows line end.
  expect(parseModelLines('a\n\nb\r\na\n  c ')).toEqual(['a', 'b', 'c']);
});

it('warns about a key with an unknown prefix, but not about an empty field', () => {
  // The space before `box_1` is trimmed before the prefix is compared.
  expect(['', 'boat_1', ' box_1', 'sk-1'].map(needsCloudKeyPrefixWarning)).toEqual([
    false,
    false,
    false,
    true,
  ]);
});
