/*
 * Checks the fallback order of both labels, which differ: the account's masked email decides the
 * initial but has no effect on the name.
 */
import { expect, it } from 'vitest';
import type { Session } from '../../engine/records/types';
import { ownerLabels } from './ownerLabels';

it('takes the owner name from the session, and the initial from the account first', () => {
  const session: Session = {
    kind: 'session',
    id: '1',
    label: 'anna’s Mac',
    scopes: [],
    expiresAt: 0,
  };
  expect(ownerLabels(session, null)).toEqual({ ownerName: 'anna’s Mac', ownerInitial: 'A' });
  const cloud = { emailMasked: 'no***@x.org' } as Parameters<typeof ownerLabels>[1];
  // A nameless loopback session leaves the name to the translated default, while the email still
  // supplies the initial.
  expect(ownerLabels({ kind: 'loopback', scopes: [] }, cloud)).toEqual({
    ownerName: 'Profile',
    ownerInitial: 'N',
  });
  const named: Session = { kind: 'loopback', scopes: [], name: 'Bea' };
  expect(ownerLabels(named, null)).toEqual({ ownerName: 'Bea', ownerInitial: 'B' });
  // With neither argument, the initial comes from the product constant.
  expect(ownerLabels(null, null).ownerInitial).toBe('T');
});
