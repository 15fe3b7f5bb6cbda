// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { parseStarterCatalog, stripViaTolva } from './catalog';
import {
  completeStarterEmailCode,
  isEmailCode,
  normalizeEmail,
  startStarterEmailCode,
  verifyEmailCode,
} from './emailCode';
import { normalizeStarterLimits, STARTER_LIMITS, setStarterLimits } from './limits';
import { starterResetText, utcTime } from './resetTexts';
import { mergeStarterCardsState, parseStarterSignals, STARTER_CARDS_DEFAULTS } from './signals';
import {
  isStarterBlocked,
  isStarterCostCapReached,
  loadStarterStatus,
  parseStarterStatus,
  starterPhase,
  usedPercent,
} from './status';
import { pickStarterCard, type TipSituation } from './tips';

// The limits are shared by the whole page, so they are set back before each test to keep one test
// from affecting the next.
beforeEach(() => setStarterLimits(STARTER_LIMITS));

// In the first row the account limit of 10 is raised to the anonymous 30. In the second, 2.5 is no
// whole number, 0 is too low for a count and 100,001 is one too high, so all three defaults stay.
// A cost cap, unlike a count, may be 0.
it.each([
  [
    { anonLimit: 30, accountLimit: 10 },
    { anonLimit: 30, accountLimit: 30 },
  ],
  [{ anonLimit: 2.5, dailyLimit: 0, accountLimit: 100_001 }, {}],
  [{ anonCostCapUsd: 0, accountCostCapUsd: 1000.01 }, { anonCostCapUsd: 0 }],
  ['limits', {}],
])('accepts only limits within their bounds: %j', (sent, expected) => {
  expect(normalizeStarterLimits(sent)).toEqual({ ...STARTER_LIMITS, ...expected });
});

it('offers one free model and marks the others as coming soon', () => {
  const fast = (id: string, more = {}) => ({ id, displayName: id, tier: 'fast', ...more });
  const { starter, models } = parseStarterCatalog({
    models: [
      fast('a', { status: 'active', available: true }),
      fast('no chat', { chatOnly: false }),
      fast('b', { chatOnly: false }),
      { id: 's1', displayName: 'One (via Tolva)', tier: 'starter' },
      { id: 's2', displayName: 'Two', tier: 'starter' },
      ...['c', 'd', 'e', 'f', 'g', 'h'].map((id) => fast(id)),
    ],
  });
  // With two starter entries the first one wins, and its name loses the suffix.
  expect(starter).toMatchObject({ id: 's1', displayName: 'One', available: true });
  expect(models.map(({ id }) => id)).toEqual(['a', 'c', 'd', 'e', 'f', 'g']);
  // The entry claimed to be active and available, but models outside the starter tier are not
  // taken at their word.
  expect(models[0]).toMatchObject({ status: 'coming_soon', available: false });
  expect(stripViaTolva('GPT (ЧЕРЕЗ TOLVA) ')).toBe('GPT');
  expect(stripViaTolva('(via Tolva)')).toBe('(via Tolva)');
  // A refusal counts even if models are sent along; an empty list and a body that is no object
  // have the same effect.
  for (const body of [{ ok: false, models: [fast('a')] }, { models: [] }, 'nothing']) {
    expect(parseStarterCatalog(body).source).toBe('fallback');
  }
});

/**
 * The smallest body that reads as a signed-in allowance. Tests add the usage they need.
 */
const account = { tier: 'free_account', limit: 100 };

// Usage above the limit is cut, so 120 of 100 reads as 100 used and 0 left. Reaching the cost cap
// of 0.5 completes the allowance although 100 messages remain. Daily usage and cost do not change
// the phase of an anonymous user, as the sixth row shows. An unknown tier, or a limit sent as
// text, makes the status unavailable.
it.each([
  [{ ...account, used: 120 }, 'complete', { used: 100, remaining: 0 }],
  [{ ...account, used: 60 }, 'account', { remaining: 40, dailyLimit: 20, costCapUsd: 0.5 }],
  [{ ...account, dailyUsed: 20 }, 'daily_limit', { dailyRemaining: 0 }],
  [{ ...account, costUsedUsd: 0.5 }, 'complete', { remaining: 100 }],
  [{ tier: 'anon', limit: 20, remaining: 0 }, 'anon_exhausted', { dailyRemaining: 20 }],
  [{ tier: 'anon', limit: 20, dailyUsed: 20, costUsedUsd: 9 }, 'anon', { remaining: 20 }],
  [{ tier: 'byo', limit: 0 }, 'off', {}],
  [{ tier: 'pro', limit: 5 }, 'unavailable', { reason: 'unsupported' }],
  [{ tier: 'anon', limit: '20' }, 'unavailable', { reason: 'unsupported' }],
])('reads the quota %j as the phase %s', (quota, phase, expected) => {
  const status = parseStarterStatus({ quota });
  expect(starterPhase(status)).toBe(phase);
  expect(status).toMatchObject(expected);
});

// 12 of 30 is 40 percent, and 130 of 100 is held at 100. A limit of 0 gives null, as no share can
// be calculated, and so do tiers without a free allowance.
it.each([
  [{ tier: 'anon', used: 12, limit: 30 }, 40],
  [{ tier: 'free_account', used: 130, limit: 100 }, 100],
  [{ tier: 'anon', used: 0, limit: 0 }, null],
  [{ tier: 'byo', used: 12, limit: 30 }, null],
  [{}, null],
])('calculates the used percentage of %j', (quota, percent) => {
  expect(usedPercent(parseStarterStatus({ quota }))).toBe(percent);
});

it('blocks only conversations that use the exhausted free model', () => {
  // The fields may also stand at the top level instead of under `quota`. `instanceId` names the
  // model that the block applies to, so `claude` stays usable below.
  const used = parseStarterStatus({ tier: 'anon', limit: 20, remaining: 0, instanceId: 'free' });
  expect(isStarterBlocked(used, 'free')).toBe(true);
  expect(isStarterBlocked(used, 'claude')).toBe(false);
  // An unreadable status must not block anyone, not even on the default instance.
  expect(isStarterBlocked(parseStarterStatus({}), 'tolva-starter')).toBe(false);
  const spent = { ...account, costUsedUsd: 0.5 };
  expect(isStarterCostCapReached(parseStarterStatus(spent))).toBe(true);
  // Once all 100 messages are used, the count is the reason for the end and no longer the cost.
  expect(isStarterCostCapReached(parseStarterStatus({ ...spent, used: 100 }))).toBe(false);
});

// The HTTP status comes first: the 500 carries a valid quota and is still unavailable. A 200 with
// a page instead of data is `unsupported`.
it.each([
  [503, {}, 'accounting_unavailable'],
  [500, { tier: 'anon', limit: 20 }, 'unavailable'],
  [200, '<html>', 'unsupported'],
])('reports status %i with %j as %s', async (status, body, reason) => {
  stubFetch({ status, body });
  expect(await loadStarterStatus()).toMatchObject({ available: false, reason });
});

// Without a plan, the tier decides: `free_account` maps to `starter_account`, and `full_29` is
// itself a plan whose prefix gives the mode `managed`. In the last row the plan that was sent
// outranks the tier, the id is trimmed, and the unknown status `odd` becomes `active`.
it.each([
  ['free_account', {}, { plan: 'starter_account', aiMode: 'starter', cloudComputer: 'none' }],
  ['full_29', { cloudComputer: 'eligible' }, { plan: 'full_29', aiMode: 'managed' }],
  ['anon', { plan: 'byo', accountId: ' a ', status: 'odd' }, { aiMode: 'byo', accountId: 'a' }],
])('reads the entitlement of the tier %s with %j', (tier, entitlement, expected) => {
  const status = parseStarterStatus({ quota: { tier, limit: 1 }, entitlement });
  expect(status.entitlement).toMatchObject({ status: 'active', ...expected });
});

it('reads the signals from every place in the response', () => {
  const at = '2026-12-31T00:00:00.000Z';
  // The same moment is tried as ISO text, in seconds and in milliseconds; all three must give the
  // same ISO text.
  const seconds = Date.parse(at) / 1000;
  for (const resets_at of [at, seconds, seconds * 1000]) {
    expect(parseStarterSignals({ resets_at }).resetsAt).toBe(at);
  }
  // The two places disagree about the suggested card. The nested null wins over `quota_warn`, so
  // an explicit null is a value and not a gap.
  const signals = parseStarterSignals({
    quota: { warning_tier: 'warn_80', telegram_paired: true, suggested_card: 'quota_warn' },
    tolva_starter: { starter_intro: { eligible: false, suggested_card: null } },
  });
  expect(signals).toMatchObject({
    warningTier: 'warn_80',
    telegramPaired: true,
    starterIntro: false,
    suggestedCard: null,
  });
  // An unknown name leaves the key out altogether. This has to differ from null, which means that
  // no tip is wanted.
  expect('suggestedCard' in parseStarterSignals({ suggested_card: 'else' })).toBe(false);
  // Only `byoConnected` differs from the defaults. The other defaults must not overwrite what the
  // signals already hold.
  const news = { ...STARTER_CARDS_DEFAULTS, byoConnected: true };
  expect(mergeStarterCardsState(signals, news)).toEqual({ ...signals, byoConnected: true });
});

/**
 * This situation alone yields `intro`. Each row below changes just what it is about, so a
 * different result can be traced to that change.
 */
const defaultSituation: TipSituation = {
  status: parseStarterStatus(account),
  signals: STARTER_CARDS_DEFAULTS,
  clientPaired: false,
  answersInThread: 1,
  busy: false,
  lastIsAnswer: true,
  onStarterModel: true,
  choiceCardVisible: false,
  sessionShown: null,
  dismissedToday: () => false,
};
/**
 * The daily limit is 20 here, so 16 used answers are 80 percent and 15 are 75.
 */
const today = (dailyUsed: number) => ({ status: parseStarterStatus({ ...account, dailyUsed }) });
/**
 * The defaults are filled in because a row replaces `signals` as a whole.
 */
const withSignals = (signals: object) => ({ signals: { ...STARTER_CARDS_DEFAULTS, ...signals } });

// The warning starts at 16 of 20; at 15 the intro still shows. Tips can move on from `warn` to
// `exhausted` within a session, but not back. What the engine says outranks the counts: a null
// suggestion silences even a used-up allowance, and the warning level `none` brings back the
// intro. A busy bot, a visible choice card, another model or an own account suppress the tip.
it.each<[string, Partial<TipSituation>, string | null]>([
  ['the first answer', {}, 'intro'],
  ['the first answer with Telegram linked', { clientPaired: true }, null],
  ['the third answer', { answersInThread: 3 }, null],
  [
    'the third answer if the same tip was shown before',
    { answersInThread: 3, sessionShown: 'intro' },
    'intro',
  ],
  ['15 of 20 answers used', today(15), 'intro'],
  ['16 of 20 answers used', today(16), 'warn'],
  [
    '16 of 20 answers used, but another model is selected',
    { ...today(16), onStarterModel: false },
    null,
  ],
  [
    '16 of 20 answers used, but an own account is connected',
    { ...today(16), ...withSignals({ byoConnected: true }) },
    null,
  ],
  ['a used-up allowance after a warning', { ...today(20), sessionShown: 'warn' }, 'exhausted'],
  [
    '16 of 20 answers used after the tip for a used-up allowance',
    { ...today(16), sessionShown: 'exhausted' },
    null,
  ],
  [
    'a used-up allowance while the choice card is visible',
    { ...today(20), choiceCardVisible: true },
    null,
  ],
  [
    'a used-up allowance if the tip was hidden today',
    { ...today(20), dismissedToday: () => true },
    null,
  ],
  [
    'a used-up allowance if the engine suggests no tip',
    { ...today(20), ...withSignals({ suggestedCard: null }) },
    null,
  ],
  ['a warning suggested by the engine', withSignals({ suggestedCard: 'quota_warn' }), 'warn'],
  [
    'a used-up allowance if the engine reports no warning level',
    { ...today(20), ...withSignals({ warningTier: 'none' }) },
    'intro',
  ],
  ['a busy bot', { ...today(16), busy: true }, null],
])('chooses the right tip for: %s', (_, change, expected) => {
  // `change` is spread last so that it overrides the base.
  expect(pickStarterCard({ ...defaultSituation, ...change })).toBe(expected);
});

// In the last row the name has 65 characters, one more than allowed. `ada@example..com` fails
// because of the empty label between its dots.
it.each([
  [' Ada.L@Example.COM ', 'Ada.L@example.com'],
  ['ada@example', null],
  ['ada@-example.com', null],
  ['ada@example..com', null],
  ['"ada"@example.com', null],
  ['a@b@example.com', null],
  [`${'a'.repeat(65)}@example.com`, null],
])('normalizes the email address %s', (text, expected) => {
  expect(normalizeEmail(text)).toBe(expected);
});

it('rejects invalid input before sending, and reports failures by their codes', async () => {
  // Codes have 4 to 8 digits: 3 and 9 digits are refused, and so is a letter.
  expect(['123', '12345', '12345678', '123456789', '12a4'].map(isEmailCode)).toEqual([
    false,
    true,
    true,
    false,
    false,
  ]);
  // This stub serves two calls. The first must fail without reaching it, which the empty list
  // proves; the second gets the 400.
  const sent = stubFetch({ status: 400, body: { errorKey: 'disposable_email', error: 'No' } });
  await expect(startStarterEmailCode('ada')).rejects.toMatchObject({ code: 'invalid_email' });
  expect(sent).toEqual([]);
  // `errorKey` supplies the code and `error` the message.
  await expect(startStarterEmailCode('a@b.de')).rejects.toMatchObject({
    name: 'EngineError',
    code: 'disposable_email',
    message: 'No',
    status: 400,
  });
  // The blank id turns a successful answer into a failure, reported with the fallback code.
  stubFetch({ body: { flowId: ' ' } });
  await expect(startStarterEmailCode('a@b.de')).rejects.toMatchObject({
    code: 'starter_auth_start_failed',
  });
  // Without a code in the body, 401 and 429 are translated by status, while 500 takes the fallback
  // of the verify step.
  for (const [status, code] of [
    [401, 'email_code_wrong'],
    [429, 'sign_in_too_many'],
    [500, 'email_verify_failed'],
  ] as const) {
    stubFetch({ status });
    await expect(verifyEmailCode('a@b.de', '1234')).rejects.toMatchObject({
      code,
    });
  }
  // Simulates a lost connection, which must appear as an `EngineError` and not as the raw
  // `TypeError`.
  stubFetch(new TypeError('offline'));
  await expect(completeStarterEmailCode('flow', '1234')).rejects.toMatchObject({
    code: 'starter_unreachable',
    status: 0,
  });
  // The allowance is nested under `status` here, and its tier must be the one returned.
  stubFetch({ body: { status: account } });
  const done = await completeStarterEmailCode('flow', '1234');
  expect(done).toMatchObject({ available: true, tier: 'free_account' });
});

it('formats the reset time in local time and in UTC', () => {
  // At 13:00 on 30 December, 20:30 is still today and 01:00 on the 31st is tomorrow.
  const now = new Date(2026, 11, 30, 13);
  // The date is built from local parts, so the expected hours hold in whatever time zone the test
  // runs.
  const at = (day: number, hour: number, minute: number) =>
    new Date(2026, 11, day, hour, minute).toISOString();
  expect(starterResetText(at(30, 20, 30), 'ru', now)).toBe('сегодня в 20:30');
  // `\s` is used because some versions of the locale data put a narrow no-break space before AM.
  expect(starterResetText(at(31, 1, 0), 'en', now)).toMatch(/^tomorrow at 01:00\sAM$/);
  expect(starterResetText('soon', 'en', now)).toBeNull();
  // 09:30 at +02:00 is 07:30 in UTC. Unreadable text and null fall back to midnight.
  expect(['2026-12-30T07:30:00Z', '2026-12-30T09:30:00+02:00', 'soon', null].map(utcTime)).toEqual([
    '07:30 UTC',
    '07:30 UTC',
    '00:00 UTC',
    '00:00 UTC',
  ]);
  vi.unstubAllEnvs();
});
