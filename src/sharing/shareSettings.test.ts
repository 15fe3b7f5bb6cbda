/*
 * Checks the request bodies that buildShareSettings makes for a sponsored and a pooled share, the
 * card lines derived from share records, and the names derived from model and account ids. The
 * first two tests go through the build helper, which varies just the route, the history and the
 * sponsor name. The card test starts from raw records instead and passes them through
 * normalizeShareTerms, summarizeShareContents and shareCardLines in that order.
 */
import { expect, it } from 'vitest';
import { normalizeShareTerms } from '../engine/records/shareTerms';
import { lockedProviderFor, prettyModelId, providerBrandName } from './providerNames';
import { shareCardLines, summarizeShareContents } from './shareContents';
import { buildShareSettings, type HistoryScope } from './shareSettings';

const choice = {
  instanceId: 'claude-main',
  providerLabel: 'Claude',
  modelId: 'opus',
  modelLabel: 'Opus',
  allowedModels: [{ id: 'opus', label: 'Opus' }],
  allowedEfforts: [],
};
/**
 * Logs and knowledge are requested in both routes, so a result without action logs can only come
 * from the history scope.
 */
const build = (route: 'sponsor' | 'pool', history: HistoryScope, sponsorName = '') =>
  buildShareSettings({
    route,
    choice,
    history,
    logs: true,
    knowledge: true,
    sponsorName,
    variant: 'max',
  });

it('includes the account data for a sponsored bot, but not for the managed pool', () => {
  // The name is a space and 100 letters. Trimming comes before the cut, so 80 letters remain, not
  // a space and 79 letters.
  expect(build('sponsor', 'full_history', ` ${'n'.repeat(100)}`)).toMatchObject({
    routing_mode: 'sponsor_subscription',
    sponsor_instance_id: 'claude-main',
    allowed_models: ['opus'],
    locked_provider: 'anthropic',
    model_variant: 'max',
    sponsor_display_name: 'n'.repeat(80),
    share_history: true,
    history_consent_v2: true,
    include_action_logs: true,
  });
  const pool = build('pool', 'profile_only', '  ');
  expect(pool).toMatchObject({ routing_mode: 'managed_pool', include_knowledge: true });
  // toMatchObject ignores extra fields, so the absence of these keys needs its own check. The
  // blank name is dropped after trimming, and profile_only does not count as shared history and
  // therefore needs no consent.
  for (const name of ['sponsor_instance_id', 'sponsor_display_name', 'history_consent_v2']) {
    expect(pool).not.toHaveProperty(name);
  }
});

it('excludes the action logs when the history is not shared', () => {
  expect(build('sponsor', 'fresh_only')).toMatchObject({
    include_history: false,
    include_action_logs: false,
    share_contents_v3: { subscription: true, action_logs: false, knowledge: true },
  });
});

// Each row holds a label for the test title, a raw record and the expected keys in display order.
// In the last row the model id equals the account id, and no line is listed.
it.each([
  [
    'the pool',
    {
      routing_mode: 'managed_pool',
      share_contents_v3: { history_scope: 'recent_50', action_logs: true, knowledge: false },
    },
    ['card_pool', 'card_history_recent', 'card_logs_on', 'card_knowledge_off'],
  ],
  [
    'a sponsor',
    {
      sponsor_instance_id: 's',
      allowed_model_id: 'openai/gpt-4o-mini',
      sponsor_display_name: 'Ada',
    },
    ['card_sub'],
  ],
  ['an account without a model', { sponsor_instance_id: 's', allowed_model_id: 's' }, []],
])('lists the shared contents of a bot paid by %s', (_, record, keys) => {
  const lines = shareCardLines(summarizeShareContents(normalizeShareTerms(record)));
  expect(lines.map(({ key }) => key.replace('seq81.', ''))).toEqual(keys);
});

it.each([
  [prettyModelId('openai/gpt-4o-mini'), 'GPT 4o Mini'],
  [providerBrandName('codex:work'), 'OpenAI Codex'],
  [providerBrandName('home-server'), 'Home'],
  [providerBrandName('codex', 'Work'), 'Work'],
  [lockedProviderFor('Claude-Team'), 'anthropic'],
  [lockedProviderFor('openai-like'), ''],
])('derives model and provider names from ids: %s', (name, expected) => {
  expect(name).toBe(expected);
});
