/*
 * Checks how catalogue answers of different shapes become packages, including the fallback to the
 * built-in ones.
 */
import { expect, it } from 'vitest';
import { parseUpgradeCatalog } from './catalogue';

const offer = { id: 'team', title: 'Team', summary: { en: 'For many', ru: 'Для многих' } };

// The id "X" is too short and in upper case, so nothing valid remains and the built-in packages
// appear. The title with English alone drops "half" but keeps "team".
it.each([
  [{ plans: [] }, ['tolva_cloud_24_7', 'tolva_vantrel', 'tolva_reserved_slot']],
  [
    { packages: [{ ...offer, id: 'X' }] },
    ['tolva_cloud_24_7', 'tolva_vantrel', 'tolva_reserved_slot'],
  ],
  [[offer, { ...offer, id: 'half', title: { en: 'Half' } }], ['team']],
])('reads the upgrade catalogue %j as the packages %j', (answer, ids) => {
  expect(parseUpgradeCatalog(answer).map(({ id }) => id)).toEqual(ids);
});

it('reads a package whose action is to redeem an invitation', () => {
  const cta = { primaryAction: 'invite_redeem' };
  expect(parseUpgradeCatalog([{ ...offer, cta }])[0]).toMatchObject({
    action: 'invite',
    enabled: true,
    body: { ru: 'Для многих' },
  });
});
