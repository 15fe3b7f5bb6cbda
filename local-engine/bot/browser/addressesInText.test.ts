import { expect, test } from 'vitest';
import { findAddressKeys, getAddressKey } from './addressesInText';

test.each([
  ['Look at Example.com/tea.', 'https://www.example.com/tea/'],
  ['(see **https://example.com/tea_(green)**)', 'https://example.com/tea_(green)'],
  ['看看http://example.com/tea，谢谢', 'http://example.com/tea'],
  ['[Tea](https://example.com/tea), milk', 'https://example.com/tea'],
  ['Tea;https://example.com/tea;https://example.com/milk', 'https://example.com/milk'],
  ["{'pages': [{'url': 'https://example.com/tea'}]}", 'https://example.com/tea'],
  [JSON.stringify('At https://example.com/tea\nBye'), 'https://example.com/tea'],
  ['<a href="https://example.com/?a=1&amp;b=2">Tea</a>', 'https://example.com/?a=1&b=2'],
  ['https://example.com/tea?utm_source=letter#top', 'https://example.com/tea'],
  [
    'https://old.example/2020/https://example.com/tea',
    'https://old.example/2020/https://example.com/tea',
  ],
  ['https://maps.example/@52.5,13.4', 'https://maps.example/@52.5,13.4'],
])('finds in %s the address %s', (text, address) => {
  // One address gives several keys, with and without its last signs, "?" and "#", so the set may
  // hold more than the expected one.
  expect([...findAddressKeys(text)]).toContain(getAddressKey(address));
});

// Near misses: a blank always ends an address, only signs are cut from an end and never letters,
// and a path keeps its capitals.
test.each([
  ['My name.is/ann', 'https://my.name/is/ann'],
  ['https://example.com/ tea', 'https://example.com/tea'],
  ['https://example.com/green-tea', 'https://example.com/green'],
  ['https://example.com/tea', 'https://example.com/Tea'],
])('does not find in %s the address %s', (text, address) => {
  expect([...findAddressKeys(text)]).not.toContain(getAddressKey(address));
});

test('reads long texts at once', () => {
  // Each text has about a million characters. The limit is for all four together.
  const start = performance.now();
  for (const part of ['http:', 'a.b/,', '(((/', 'https://a.example/?a=1 '])
    findAddressKeys(part.repeat(1_000_000 / part.length));
  expect(performance.now() - start).toBeLessThan(20_000);
});
