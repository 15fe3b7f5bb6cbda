/*
 * Runs a table of raw engine records through `normalizeShare` and compares the resulting fields.
 */
import { expect, it } from 'vitest';
import { normalizeShare } from './share';

// In the second case 'claude-main' is not among the allowed models, so it is read as the account.
it.each([
  [
    'an account and a model',
    { sponsor_instance_id: 'sponsor:g', allowed_model_id: 'small' },
    { sponsorInstanceId: 'sponsor:g', allowedModelId: 'small', grantId: 'g' },
  ],
  [
    'an account ID in the model field',
    { allowed_model_id: 'claude-main', allowed_models: ['small'] },
    { sponsorInstanceId: 'claude-main', allowedModels: [{ id: 'small' }] },
  ],
  ['an empty list of allowed models', { allowed_models: [] }, { allowedModels: [] }],
  ['a list with only invalid models', { allowed_models: [7, {}] }, {}],
  ['an unlimited budget', { cap_usd: null, kind: 'rent' }, { capUsd: null, kind: 'rent' }],
])('reads the fields of a share: %s', (_, raw, share) => {
  // `toEqual` ignores members whose value is undefined.
  expect(normalizeShare(raw)).toEqual(share);
});
