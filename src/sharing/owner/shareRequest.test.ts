// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { normalizeInstance } from '../../engine/records/provider';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { presetById, type SharePreset } from '../sharePresets';
import { applyPreset, emptyForm, type PaymentRoute, type ShareForm } from './shareForm';
import { buildSharePlan } from './sharePlan';
import { buildInvite, buildListing } from './shareRequest';

/**
 * Goes through `normalizeInstance`, so the tests work on normalized records. The first model
 * becomes the default, each model id is also its label, and the display name is the id in
 * capitals, hence the provider label `CLAUDE` expected below.
 */
const account = (instanceId: string, models: string[]) =>
  normalizeInstance({
    instanceId,
    displayName: instanceId.toUpperCase(),
    access: 'custom',
    snapshot: { state: 'available' },
    models: { default: models[0], options: models.map((id) => ({ id, label: id })) },
  }) as ProviderInstance;

/**
 * The default model is `small` but the bot uses `large`, so the expected `allowed_model_id` proves
 * that the model of the bot wins over the default of the account.
 */
const claudeAccount = account('claude', ['small', 'large']);
/**
 * This record makes the pool available. Without it in the list, a plan falls back to the sponsor
 * route even if the form asks for the pool.
 */
const starter = account('tolva-starter', ['tolva-starter']);
const bot = { id: 'b', name: 'Mira', modelSelection: { instanceId: 'claude', model: 'large' } };

/**
 * The fields are spread after the preset, so they replace its values: `family_full` with `people:
 * 20` gives 20 instead of 5.
 */
const fill = (tier: SharePreset['id'], fields: Partial<ShareForm> = {}): ShareForm => ({
  ...applyPreset(emptyForm, presetById(tier) as SharePreset),
  ...fields,
});
/**
 * Plan and invite get the same form, as in the app. The result is null if the plan has no valid
 * limit.
 */
const ask = (form: ShareForm, instances = [claudeAccount, starter]) =>
  buildInvite(bot, form, buildSharePlan(form, bot, instances));

/**
 * Expected for `family_full` alone, the one tier here that shares the computer. The closed list is
 * written out instead of imported, so a change to `ALWAYS_CLOSED` makes the test fail.
 */
const scopes = {
  version: 1,
  files: { enabled: true, access: 'read_only', folders: [] },
  browser: { enabled: true, mode: 'browse' },
  apps: { enabled: false, allowed: [], free_terminal: false },
  local_ai_subscriptions: { enabled: false },
  approval_mode: 'ask_before_changes',
  always_closed: ['passwords', 'keys', 'file_delete'],
};
/**
 * A form with 0 days sends an explicit null and no `duration_days`; a positive number sends
 * `duration_days` and no `expires_at`.
 */
const unlimited = { expires_at: null };
const month = { duration_days: 30 };

/**
 * One row for each preset. `budget` holds the amount and period of the pool route, where null
 * means no cap; the sponsor route ignores it. The sealed tier expects no bridge or file keys in
 * `opens`, because its overrides leave them out.
 */
const tiers = [
  {
    tier: 'family_full',
    runs: 'owner_bridge',
    history: 'full_history',
    budget: [null, 'monthly'],
    people: 5,
    term: unlimited,
    opens: { allow_owner_bridge: true, allow_shared_files: true, computer_scopes: scopes },
    hasKnowledge: true,
  },
  {
    tier: 'team_office',
    runs: 'owner_vps',
    history: 'profile_only',
    budget: [20, 'monthly'],
    people: 5,
    term: unlimited,
    opens: { allow_owner_bridge: false, allow_shared_files: true },
    hasKnowledge: true,
  },
  {
    tier: 'client_scoped',
    runs: 'cloud_2a',
    history: 'fresh_only',
    budget: [10, 'total'],
    people: 1,
    term: month,
    opens: { allow_owner_bridge: false, allow_shared_files: false },
    hasKnowledge: true,
  },
  {
    tier: 'public_sealed',
    runs: 'cloud_2a',
    history: 'fresh_only',
    budget: [15, 'total'],
    people: 20,
    term: month,
    opens: { publish_to_marketplace: false },
    hasKnowledge: false,
  },
] as const;

/**
 * `toEqual` compares arrays in order, so `allowed_models` must start with the model of the bot,
 * although the account lists `small` first.
 */
const routes = {
  pool: { routing_mode: 'managed_pool' },
  sponsor: {
    routing_mode: 'sponsor_subscription',
    sponsor_instance_id: 'claude',
    allowed_model_id: 'large',
    allowed_models: ['large', 'small'],
    provider_label: 'CLAUDE',
    model_label: 'large',
    locked_provider: 'anthropic',
  },
};

/**
 * Four presets with two routes give eight cases. `as const` keeps the route a literal type, so
 * that it can index `routes`.
 */
const cases = tiers.flatMap((tier) =>
  (['sponsor', 'pool'] as const).map((route) => ({ ...tier, route })),
);

it.each(cases)(
  'builds the invite request for $tier with the payment route $route',
  ({ route, ...expected }) => {
    const { tier, runs, history, budget, people, term, opens, hasKnowledge } = expected;
    const isSponsor = route === 'sponsor';
    // In these presets the action logs are shared exactly when the full history is, so one flag
    // covers the log, history and consent fields.
    const hasLogs = history === 'full_history';
    // These three keys are expected in three places: at the top level, in the overrides and in the
    // snapshot.
    const contents = {
      include_action_logs: hasLogs,
      include_knowledge: hasKnowledge,
      share_contents_v3: {
        subscription: isSponsor,
        history_scope: history,
        action_logs: hasLogs,
        knowledge: hasKnowledge,
      },
    };
    // The consent key is left out, not set to false, when the full history is not shared.
    const settings = {
      ...routes[route],
      history_scope: history,
      share_history: hasLogs,
      ...(hasLogs && { history_consent_v2: true }),
      include_history: hasLogs,
      ...contents,
    };
    // The token limit is the same for every tier. On the pool route the limit comes from the
    // `budget` of the row, and the stop percentage is null.
    const limit = isSponsor
      ? {
          preset: 'sub_5m',
          cap_unit: 'tokens',
          cap_amount: 5_000_000,
          cap_period: 'monthly',
          sponsor_quota_stop_pct: 70,
        }
      : {
          cap_unit: 'usd',
          cap_amount: budget[0],
          cap_period: budget[1],
          sponsor_quota_stop_pct: null,
        };
    // `allow_recipient_bridge` has no column of its own, because it equals `hasKnowledge` in these
    // four presets. A preset in which the two differ needs a separate field in the rows.
    expect(ask(fill(tier, { route }))).toEqual({
      sponsor_bot_id: 'b',
      invite_type: 'sponsored_bot',
      trust_tier: tier,
      target_harness_kind: runs,
      max_redemptions: people,
      use_deeplink_token: true,
      ...term,
      ...limit,
      ...settings,
      ...(isSponsor && { subscription_source: 'cloud' }),
      capability_overrides: { ...settings, ...opens, allow_recipient_bridge: hasKnowledge },
      snapshot: { name: 'Mira', ...contents },
    });
  },
);

// Null and undefined mean different things here: an empty text is a valid invite without a cap,
// while undefined means that no invite was built. A budget of 0 stays a real cap of 0.
it.each([
  ['12,5', 12.5],
  ['0', 0],
  [' 5.00 ', 5],
  ['', null],
  ['12.505', undefined],
  ['1e3', undefined],
  ['-5', undefined],
])('reads a budget of "%s" as %s', (dollars, amount) => {
  // The route must be the pool, since the typed dollars are not checked on the sponsor route.
  // `toBe` keeps null and undefined apart.
  expect(ask(fill('client_scoped', { route: 'pool', dollars }))?.cap_amount).toBe(amount);
});

/**
 * Reduces a plan to the three values that the table below compares: route, what is missing, and
 * whether a link can be created.
 */
const plan = (fields: Partial<ShareForm>, instances: ProviderInstance[], owner = bot) => {
  const { route, missing, canCreate } = buildSharePlan(
    fill('client_scoped', fields),
    owner,
    instances,
  );
  return [route, missing, canCreate];
};
/**
 * A bot whose own model runs on the pool. Without a route in the form its plan uses the pool, even
 * if another account could pay.
 */
const onStarter = {
  ...bot,
  modelSelection: { instanceId: 'tolva-starter', model: 'tolva-starter' },
};
/**
 * The account exists but does not offer this model. `allowsAllModels` must be false, because a
 * missing model is not reported otherwise.
 */
const one = { instanceId: 'claude', modelId: 'gone', allowsAllModels: false };

it('selects the payment route, and reports a missing account or model', () => {
  const taken: [string, unknown[]][] = [
    ['the account of the bot is used', plan({}, [claudeAccount, starter])],
    ['the pool is used if the bot runs on it', plan({}, [claudeAccount, starter], onStarter)],
    ['the pool is used without an account', plan({}, [starter], onStarter)],
    ['nothing can pay', plan({}, [], onStarter)],
    ['an account replaces a missing pool', plan({ route: 'pool' }, [claudeAccount])],
    ['the account is missing', plan({ route: 'sponsor' }, [starter], onStarter)],
    [
      'the selected account no longer exists',
      plan({ instanceId: 'openai' }, [claudeAccount, starter]),
    ],
    ['the selected model no longer exists', plan(one, [claudeAccount, starter])],
    ['the pool needs no model', plan({ ...one, route: 'pool' }, [claudeAccount, starter])],
  ];
  // A null in the second place does not mean that a link can be created. With no instances nothing
  // was selected, so nothing is reported as missing, yet creation is blocked because no model can
  // answer. On the pool route the check ends before it looks at the account or model, so the lost
  // model does not matter.
  expect(taken).toEqual([
    ['the account of the bot is used', ['sponsor', null, true]],
    ['the pool is used if the bot runs on it', ['pool', null, true]],
    ['the pool is used without an account', ['pool', null, true]],
    ['nothing can pay', ['sponsor', null, false]],
    ['an account replaces a missing pool', ['sponsor', null, true]],
    ['the account is missing', ['sponsor', 'choice', false]],
    ['the selected account no longer exists', ['sponsor', 'account', false]],
    ['the selected model no longer exists', ['sponsor', 'model', false]],
    ['the pool needs no model', ['pool', null, true]],
  ] satisfies [string, [PaymentRoute, unknown, boolean]][]);
});

it('keeps the payment route and the sponsor name when another preset is applied', () => {
  // The 20 people are an edit of the first preset. They must give way to the 1 of the next preset,
  // unlike the route and the name.
  const chosen = fill('family_full', { route: 'sponsor', sponsorName: 'Anna', people: 20 });
  const next = applyPreset(chosen, presetById('client_scoped') as SharePreset);
  expect(next).toMatchObject({ route: 'sponsor', sponsorName: 'Anna', people: 1, days: 30 });
});

it('requires a description before a bot can be published, and builds its listing', () => {
  // The preset leaves the tagline and use case blank, and publishing requires both.
  const form = fill('public_sealed', { isPublished: true });
  expect(buildSharePlan(form, bot, [claudeAccount]).canCreate).toBe(false);
  // The spaces show that texts are trimmed. The request has no result, so the listing must contain
  // no example.
  const listing = {
    ...form.listing,
    tagline: ' Reads contracts ',
    useCase: 'Review',
    request: 'R',
    website: ' anna.example ',
  };
  const ready = { ...form, listing };
  expect(buildSharePlan(ready, bot, [claudeAccount]).canCreate).toBe(true);
  expect(buildListing(bot, ready)).toEqual({
    source_bot_id: 'b',
    title: 'Mira',
    tagline: 'Reads contracts',
    use_cases: ['Review'],
    examples: [],
    external_url: 'https://anna.example',
    demo_enabled: true,
    visibility: 'public',
  });
});
