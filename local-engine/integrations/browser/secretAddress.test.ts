/*
 * Checks which addresses let their reader in or lead to a page for one person. `hasSecret()`
 * judges a single address, while `letsIn()` and `isForOneReader()` take the addresses passed
 * through and look for secrets or numbers in the last one.
 */
import { expect, test } from 'vitest';
import { hasSecret, isForOneReader, letsIn } from './secretAddress';

test.each([
  'https://team.example/join/8f14e45fceea167a5a36dedd4bea2543',
  'https://docs.example/d/1qZtR7v_xK-4mPw9sLbY2cNfHjEoU6aD/edit',
  'https://meet.example/j/8123?pwd=Zk3v',
  'https://files.example/s/550e8400-e29b-41d4-a716-446655440000',
  'https://shop.example/back#access_token=ab12',
])('%s lets its reader in', (address) => {
  expect(hasSecret(address)).toBe(true);
});

// Click counters are skipped by name, “v” has too few characters to count as random, and a “code”
// after “country” or “zip” names a place.
test.each([
  'https://shop.example/electric-kettles-for-small-kitchens-2026?page=2',
  'https://shop.example/?gclid=Cj0KCQiA2b3eBhD9ARIsAGV&utm_source=newsletter20261230abc',
  'https://video.example/watch?v=dQw4w9WgXcQ',
  'https://shop.example/?country_code=DE',
  'https://shop.example/?zip_code=10115',
])('%s can be known to anybody', (address) => {
  expect(hasSecret(address)).toBe(false);
});

const CODE = '8f14e45fceea167a5a36dedd4bea2543';

// A detour is a later address that contains the path of the first. The path of a first page is
// empty without its slash, so any other path contains it.
test.each<[string, boolean, string[]]>([
  [
    'a short sign-in link',
    true,
    ['http://a.example/x7', 'https://a.example/x7/', `/in?token=${CODE}`],
  ],
  ['a short link to another site', true, ['https://a.example/x7', `https://b.example/in/${CODE}`]],
  ['a short link to an article', false, ['https://a.example/x7', 'https://b.example/green-tea']],
  ['a first page', false, ['https://a.example/', `/start?session=${CODE}`]],
  ['a cookie page', false, ['https://a.example/tea', '/ask?done=%252Ftea', `/cookies/${CODE}`]],
  [
    'a page for signing in',
    false,
    ['https://a.example/tea', `https://id.example/?state=${CODE}&to=https%3A%2F%2Fa.example%2Ftea`],
  ],
])('%s lets its reader in: %s', (_, expected, addresses) => {
  const whole = addresses.map((one) => new URL(one, 'https://a.example').href);
  expect(letsIn(whole)).toBe(expected);
});

const shop = 'https://shop.example/';

// One number that the public address shares is enough: 8213993481 makes the kettle public although
// `qid` is not in it. Years such as 2026 do not count as numbers.
test.each<[address: string, publicAddress: string, boolean]>([
  ['termin?id=48213377&pin=9917', `${shop}termin`, true],
  ['meeting/participate/id/aQvM7Kre', '', true],
  ['rsvp/anna-meyer-4821', '', true],
  ['trip?ref=XKWPLM&name=Meyer', `${shop}trip`, true],
  ['confirm?email=anna@x.example&k=12ab9', '', true],
  ['kettles/8213993481/red?ref=sr_1_3&qid=1767100000', `${shop}kettles/8213993481`, false],
  ['2026/12/green-tea?page=2&utm_source=letter4821', '', false],
])(
  '%s of a page that search engines know as “%s” is for one reader: %s',
  (path, known, expected) => {
    expect(isForOneReader([shop + path], known)).toBe(expected);
  },
);
