/*
 * Checks how the catalog parser filters, orders and limits the models it receives, and when it
 * uses the built-in list instead.
 */
import { expect, it } from 'vitest';
import { parseStarterCatalog, stripViaTolva } from './catalog';

it('offers one free model and marks the others as coming soon', () => {
  const fast = (id: string, more = {}) => ({ id, displayName: id, tier: 'fast', ...more });
  const { starter, models } = parseStarterCatalog({
    models: [
      fast('a', { status: 'active', available: true }),
      fast('no chat', { chatOnly: false }),
      fast('b', { chatOnly: false }),
      { id: 's1', displayName: 'One (via Tolva)', tier: 'starter' },
      { id: 's2', displayName: 'Two', tier: 'starter' },
      ...['c', 'd', 'e', 'f', 'g', 'h'].map((id) => fast(id)),
    ],
  });
  expect(starter).toMatchObject({ id: 's1', displayName: 'One', available: true });
  // Both entries with `chatOnly: false` are gone and the starter models are listed apart. Seven
  // remain, `a` and `c` to `h`, so the limit of six cuts off `h`.
  expect(models.map(({ id }) => id)).toEqual(['a', 'c', 'd', 'e', 'f', 'g']);
  expect(models[0]).toMatchObject({ status: 'coming_soon', available: false });
  expect(stripViaTolva('GPT (ЧЕРЕЗ TOLVA) ')).toBe('GPT');
  // Removing the suffix would leave an empty name, so the text stays as it is.
  expect(stripViaTolva('(via Tolva)')).toBe('(via Tolva)');
  for (const body of [{ ok: false, models: [fast('a')] }, { models: [] }, 'nothing']) {
    expect(parseStarterCatalog(body).source).toBe('fallback');
  }
});
