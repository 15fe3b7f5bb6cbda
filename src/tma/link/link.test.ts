// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import { classifyLink } from './classifyLink';
import { readLinkCode } from './linkCode';

// A 200 does not mean success: the text in `status` or `error` decides first. A 401 in turn
// outranks the body, so `expired` there still means `signin`.
it.each([
  [200, {}, 'done'],
  [200, { status: 'linked' }, 'done'],
  [200, { status: 'invalid' }, 'expired'],
  [200, { error: 'not_found' }, 'expired'],
  [200, { error: 'signin_required' }, 'signin'],
  [200, { error: 'something else' }, 'error'],
  [401, { error: 'expired' }, 'signin'],
  [410, {}, 'expired'],
  [500, {}, 'error'],
  [0, {}, 'error'],
])('classifies the link response %i %j', (status, body, outcome) => {
  expect(classifyLink(status, body)).toBe(outcome);
});

const { origin } = window.location;
const minute = 60_000;
beforeEach(() => sessionStorage.clear());

it('removes the link code from the address, and remembers it for 15 minutes', () => {
  // Passing `now` tests the lifetime without a fake clock.
  const open = (path: string, now: number) => {
    window.history.replaceState(null, '', path);
    return readLinkCode(window.location.href, now);
  };
  expect(open('/?a=1&tmaLinkCode=ABCD#x', 0)).toBe('ABCD');
  expect(window.location.href).toBe(`${origin}/?a=1#x`);
  expect(open('/', 15 * minute - 1)).toBe('ABCD');
  // An invalid code does not replace the stored one.
  expect(open('/?tmaLinkCode=abc', 1)).toBeNull();
  expect(window.location.href).toBe(`${origin}/`);
  // The age must be below 15 minutes, so the exact limit is already too old. The invalid code at
  // time 1 has not renewed the stored time 0.
  expect(open('/', 15 * minute)).toBeNull();
  expect(sessionStorage).toHaveLength(0);
});
