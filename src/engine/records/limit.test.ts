import { expect, it } from 'vitest';
import { normalizeLimit } from './limit';

it.each<[string, object, object | undefined]>([
  ['a telling label', { limit_label: '5M tokens' }, { unit: 'tokens', unitKnown: true }],
  ['nothing of the unit', { used_amount: 3 }, { unit: 'usd', unitKnown: false, used: 3 }],
  ['only that there is no cap', { cap_amount: null }, { cap: null }],
  [
    'a nested limit',
    { sponsorship: { cap_unit: ' USD ', cap_amount: 20, usage_pct: 130 } },
    { unit: 'usd', cap: 20, pct: 100 },
  ],
  ['something else', { name: 'Bot' }, undefined],
])('reads a limit that contains %s', (_, record, limit) => {
  if (limit) expect(normalizeLimit(record)).toMatchObject(limit);
  else expect(normalizeLimit(record)).toBeUndefined();
});
