/*
 * Checks which tip is chosen below an answer. Each case changes a few fields of one default
 * situation, in which a signed-in user with an unused allowance has just received the first
 * answer.
 */
import { beforeEach, expect, it } from 'vitest';
import { STARTER_LIMITS, setStarterLimits } from './limits';
import { STARTER_CARDS_DEFAULTS } from './signals';
import { parseStarterStatus } from './status';
import { pickStarterCard, type TipSituation } from './tips';

beforeEach(() => setStarterLimits(STARTER_LIMITS));

const account = { tier: 'free_account', limit: 100 };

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
 * Runs while the table of cases is built, before `beforeEach`, so the daily limit of 20 comes from
 * the limits that are set when the file loads.
 */
const today = (dailyUsed: number) => ({ status: parseStarterStatus({ ...account, dailyUsed }) });
/**
 * A changed `signals` object replaces the default one as a whole, so the other fields have to be
 * filled in again here.
 */
const withSignals = (signals: object) => ({ signals: { ...STARTER_CARDS_DEFAULTS, ...signals } });

// 15 of 20 is 0.75 and stays below the warning share of 0.8, which 16 of 20 reaches exactly. The
// tip for a used-up allowance may follow a warning, but not the other way round. With the warning
// level `none` from the engine, 20 of 20 still leads to the intro, because the engine's value
// outranks the local count.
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
  expect(pickStarterCard({ ...defaultSituation, ...change })).toBe(expected);
});
