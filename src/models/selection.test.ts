/*
 * Checks the labels of a selection together with the helpers it builds on: effort levels, account
 * readiness and the shared free pool. Accounts come from makeInstance, and the expected labels are
 * the English translations.
 */
import { expect, it } from 'vitest';
import type { ModelOption } from '../engine/records/providerTypes';
import { isFreePoolInstance, withoutFreePool } from '../engine/records/shareableInstances';
import { instanceReadiness, modelEfforts } from './instances';
import { modelSelectionLabel } from './selection';
import { makeInstance } from './testing/makeInstance';

/**
 * The maker's name in front of the label is there to show that shortModelLabel drops it: the cases
 * below expect "Model M".
 */
const withModel = (option: Partial<ModelOption>) =>
  makeInstance('one', 'One', {
    models: { default: '', options: [{ id: 'm', label: 'Google Model M', ...option }] },
  });

it('sorts effort levels from lowest to highest, unknown ones last', () => {
  expect(modelEfforts(withModel({ efforts: ['turbo', 'max', 'low'] }), 'm')).toEqual([
    'low',
    'max',
    'turbo',
  ]);
});

// Availability is judged before sign-in, so an account lacking both needs setup. The clineAgent
// row needs setup by its driverKind alone.
it.each([
  [{ available: true, authenticated: false }, 'signin'],
  [{ available: false, authenticated: false }, 'setup'],
  [{ driverKind: 'clineAgent' }, 'setup'],
  [{}, 'ready'],
])('returns the readiness of an account with %j: %s', (values, readiness) => {
  expect(instanceReadiness(makeInstance('one', 'One', values))).toBe(readiness);
});

it('recognizes the accounts of the shared free pool', () => {
  const shared = makeInstance('shared', 'Shared', { freeFallback: true });
  const practice = makeInstance('p', 'P', { driverKind: 'practice' });
  const own = makeInstance('freedom');
  // Covers case, spaces and different separators. "shared" is found only through its freeFallback
  // mark, and "freedom" shows that merely beginning with "free" is not enough.
  const ids = ['free', ' Tolva-Free', 'tolva_pool', 'managedpool', 'shared', 'freedom'];
  expect(ids.filter((id) => !isFreePoolInstance(id, [shared, own]))).toEqual(['freedom']);
  expect(withoutFreePool([shared, practice, own])).toEqual([own]);
});

// A variant counts only if the model has variants, so the fourth row shows no level. In the last
// row the account is gone: the raw model id stands in for the label and the effort is still shown.
it.each([
  [{ efforts: ['low'] }, {}, 'Model M · Default'],
  [{ efforts: ['low'] }, { effort: 'turbo' }, 'Model M · Turbo'],
  [{ variants: [{ id: 'fast', label: 'Very fast' }] }, { variant: 'fast' }, 'Model M · Very fast'],
  [{}, { variant: 'fast' }, 'Model M'],
  [{}, { instanceId: 'gone', variant: 'fast', effort: 'low' }, 'm · Low'],
])('labels a model with %j and the choice %j as "%s"', (option, choice, label) => {
  const selection = { instanceId: 'one', model: 'm', ...choice };
  expect(modelSelectionLabel([withModel(option)], selection)).toBe(label);
});
