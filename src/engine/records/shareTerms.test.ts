/*
 * Covers how share terms are read from one response and how a later, partial response is laid over
 * them.
 */
import { expect, it } from 'vitest';
import { normalizeRedemption } from './redemption';
import { mergeShareTerms, normalizeShareTerms } from './shareTerms';

it('drops the model label when the model changes without a new label', () => {
  const before = normalizeShareTerms({
    allowed_model_id: 'a',
    model_label: 'A',
    history_scope: 'fresh_only',
  });
  const merge = (answer: object) =>
    mergeShareTerms(before, normalizeRedemption({ ...answer }).terms);
  // The id goes from 'a' to 'b' with no new label, so the inherited 'A' has to go.
  expect(merge({ allowed_model_id: 'b' })).not.toHaveProperty('modelLabel');
  expect(merge({ allowed_model_id: 'b', model_label: 'B' })).toMatchObject({ modelLabel: 'B' });
  // No model id is sent here, so the earlier label survives the null.
  expect(merge({ model_label: null, sponsorship: { include_knowledge: false } })).toEqual({
    modelId: 'a',
    modelLabel: 'A',
    history: 'fresh_only',
    hasKnowledge: false,
  });
});

it('reads nested share terms, but prefers top-level fields', () => {
  // A top-level false still wins over the nested true.
  const share_contents_v3 = { history_scope: 'full_history', action_logs: true, knowledge: true };
  expect(normalizeShareTerms({ include_action_logs: false, share_contents_v3 })).toEqual({
    history: 'full_history',
    hasLogs: false,
    hasKnowledge: true,
  });
});
