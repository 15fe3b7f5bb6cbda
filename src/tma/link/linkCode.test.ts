// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { readLinkCode } from './linkCode';

const { origin } = window.location;

const minute = 60_000;

it('removes the link code from the address, and remembers it for 15 minutes', () => {
  // Sets the real address first, since the code is removed from `window.location` and not from the
  // `href` argument.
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
  expect(open('/', 15 * minute)).toBeNull();
  // Reading an expired entry also deletes it, so the tab storage ends up empty.
  expect(sessionStorage).toHaveLength(0);
});
