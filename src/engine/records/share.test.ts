import { expect, it } from 'vitest';
import { normalizeShare } from './share';

it.each([
  [
    'an account beside its model',
    { sponsor_instance_id: 'sponsor:g', allowed_model_id: 'small' },
    { sponsorInstanceId: 'sponsor:g', allowedModelId: 'small', grantId: 'g' },
  ],
  [
    'an account in place of its model',
    { allowed_model_id: 'claude-main', allowed_models: ['small'] },
    { sponsorInstanceId: 'claude-main', allowedModels: [{ id: 'small' }] },
  ],
  ['that no model is allowed any more', { allowed_models: [] }, { allowedModels: [] }],
  ['a list of models that nobody can read', { allowed_models: [7, {}] }, {}],
  ['no limit at all', { cap_usd: null, kind: 'rent' }, { capUsd: null, kind: 'rent' }],
])('reads the fields of a share: %s', (_, raw, share) => {
  expect(normalizeShare(raw)).toEqual(share);
});
