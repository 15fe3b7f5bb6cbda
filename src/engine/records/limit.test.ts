/*
 * Checks which records yield a limit and how its unit, amounts and percentage are read.
 */
import { expect, it } from 'vitest';
import { normalizeLimit } from './limit';

// An undefined last entry means that the record must yield no limit at all. The nested case also
// covers clamping: 130 percent becomes 100.
it.each<[string, object, object | undefined]>([
  ['the unit only in its label', { limit_label: '5M tokens' }, { unit: 'tokens', unitKnown: true }],
  ['an unknown unit', { used_amount: 3 }, { unit: 'usd', unitKnown: false, used: 3 }],
  ['an unlimited amount', { cap_amount: null }, { cap: null }],
  [
    'a nested limit',
    { sponsorship: { cap_unit: ' USD ', cap_amount: 20, usage_pct: 130 } },
    { unit: 'usd', cap: 20, pct: 100 },
  ],
  ['no limit fields', { name: 'Bot' }, undefined],
])('reads a limit from a record with %s', (_, record, limit) => {
  if (limit) expect(normalizeLimit(record)).toMatchObject(limit);
  else expect(normalizeLimit(record)).toBeUndefined();
});
