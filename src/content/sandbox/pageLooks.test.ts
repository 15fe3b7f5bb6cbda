/*
 * Tests which looks survive a reload, which stay in memory, and when both kinds are dropped. A
 * fresh import empties the memory, so whatever is still found afterwards came from localStorage.
 */
import { beforeEach, expect, test, vi } from 'vitest';

const open = () => import('./pageLooks');

beforeEach(() => {
  vi.resetModules();
  localStorage.clear();
});

test.each([
  ['a sum', '<input id="food"><script>add()</script>', '<p>840</p>'],
  ['a password', '<input type="password"><script>show()</script>', undefined],
  ['the number of a card', '<input autocomplete="cc-number">', undefined],
])(
  'a page with %s is there as it was left: later on, unless it may show a secret',
  async (_, code, later) => {
    const { keepLook, pageLooks } = await open();
    keepLook('a', code, '<p>840</p>');
    expect(pageLooks.get()('a')).toBe('<p>840</p>');
    vi.resetModules();
    expect((await open()).pageLooks.get()('a')).toBe(later);
  },
);

test('a look that is too large leaves none behind, as the one before it is outdated', async () => {
  const { keepLook, pageLooks } = await open();
  keepLook('a', '', '<p>120</p>');
  // The look that is refused is replaced by an empty text, which the getter reports as undefined.
  keepLook('a', '', 'x'.repeat(100_001));
  expect(pageLooks.get()('a')).toBeUndefined();
});

// The empty code takes the stored path and the password field the one in memory, so both ways of
// forgetting are covered.
test.each(['', '<input type="password">'])('the next person sees nothing of it', async (code) => {
  const { keepLook, pageLooks } = await open();
  const { tell } = await import('../../engine/pageEvents');
  const seen = vi.fn();
  pageLooks.subscribe(seen);
  keepLook('a', code, '<p>840</p>');
  // The listener is subscribed to both stores, but keeping a look changes just one of them.
  expect(seen).toHaveBeenCalledTimes(1);
  localStorage.clear();
  window.dispatchEvent(new StorageEvent('storage'));
  tell('tolva:signed-out', { reason: 'signed-out' });
  expect(pageLooks.get()('a')).toBeUndefined();
});
