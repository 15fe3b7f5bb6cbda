/*
 * Decides which tip, if any, appears below the last answer, and stores which tips were shown or
 * hidden. `pickStarterCard` works only on the situation it receives: it neither reads nor writes
 * storage, so the caller has to supply the tip shown in this tab and the check for hidden tips. A
 * suggestion from the engine counts first, then its warning level, then the locally calculated
 * use. Hidden tips are kept in device storage, the shown tip in tab storage.
 */
import { type DeviceStorage, deviceStorage, tabStorage } from '../../engine/deviceStorage';
import { oneOf } from '../../engine/records/coerce';
import { dateKey } from '../../i18n/formatTime';
import type { StarterSignals, WarningTier } from './signals';
import { isExhausted, type StarterStatus, starterPhase } from './status';

const TIPS = ['intro', 'warn', 'exhausted'] as const;
export type Tip = (typeof TIPS)[number];

/** How urgent the warning about the allowance is. The engine's own value has priority. */
export function starterWarningTier(
  status: StarterStatus | null,
  { warningTier }: Pick<StarterSignals, 'warningTier'>,
): WarningTier {
  if (warningTier) return warningTier;
  const phase = starterPhase(status);
  if (isExhausted(phase)) return 'exhausted';
  // Only signed-in users get an early warning, since the daily limit does not apply to anonymous
  // ones. Those go straight from `none` to `exhausted`.
  if (!status?.available || phase !== 'account' || status.dailyLimit <= 0) return 'none';
  // With a daily limit of 20, 16 answers give 0.8 and `warn_80`, and 18 give 0.9 and `warn_90`.
  const share = status.dailyUsed / status.dailyLimit;
  if (share >= 0.9) return 'warn_90';
  return share >= 0.8 ? 'warn_80' : 'none';
}

export interface TipSituation {
  status: StarterStatus | null;
  signals: StarterSignals;
  /** Whether this computer is linked to Telegram. Null while that is unknown. */
  clientPaired: boolean | null;
  answersInThread: number;
  busy: boolean;
  lastIsAnswer: boolean;
  onStarterModel: boolean;
  choiceCardVisible: boolean;
  /** The tip that was already shown in this browser tab. */
  sessionShown: Tip | null;
  dismissedToday: (tip: Tip) => boolean;
}

const SUGGESTED = { quota_exhausted: 'exhausted', quota_warn: 'warn' } as const;

function suggestTip({ status, signals }: TipSituation): Tip | null {
  const { suggestedCard } = signals;
  // Null is the engine's order to show nothing, while undefined continues to the local choice. The
  // two must not be merged into one check.
  if (suggestedCard === null) return null;
  // `telegram_vantrel` has no entry in `SUGGESTED`. It falls through to the warning level, so a
  // warning can still take the place of the intro.
  if (suggestedCard && suggestedCard !== 'telegram_vantrel') return SUGGESTED[suggestedCard];
  const tier = starterWarningTier(status, signals);
  if (tier === 'none') return 'intro';
  return tier === 'exhausted' ? 'exhausted' : 'warn';
}

function isIntroDue({ signals, clientPaired, answersInThread, sessionShown }: TipSituation) {
  const { telegramPaired, starterIntro, vantrelHintEligible } = signals;
  // The engine's answer wins over the local one. If both are null, the computer counts as not
  // linked and the intro may appear.
  const isPaired = telegramPaired ?? clientPaired;
  // An intro already shown in this tab stays due after the second answer, otherwise it would
  // vanish at the third.
  const isEarly = answersInThread <= 2 || sessionShown === 'intro';
  return isPaired !== true && starterIntro !== false && vantrelHintEligible !== false && isEarly;
}

/**
 * Chooses the tip below the last answer. Each browser tab shows only one kind of tip, except that
 * the one for a used-up allowance may follow.
 */
export function pickStarterCard(situation: TipSituation): Tip | null {
  const { status, signals, answersInThread, busy, lastIsAnswer, sessionShown } = situation;
  const phase = starterPhase(status);
  if (busy || !lastIsAnswer || answersInThread < 1) return null;
  if (phase === 'unavailable' || phase === 'off') return null;

  const tip = suggestTip(situation);
  // After `warn`, the intro is refused but `exhausted` is allowed. After `exhausted`, only the
  // same tip passes.
  const isAllowed = sessionShown === null || sessionShown === tip || tip === 'exhausted';
  if (tip === null || !isAllowed || situation.dismissedToday(tip)) return null;
  // The intro depends on the Telegram link and not on the model, so it returns before the checks
  // for the free model.
  if (tip === 'intro') return isIntroDue(situation) ? tip : null;
  const needsStarter = situation.onStarterModel && signals.byoConnected !== true;
  // The choice card holds back only the `exhausted` tip; a warning can appear beside it.
  if (!needsStarter || (tip === 'exhausted' && situation.choiceCardVisible)) return null;
  return tip;
}

const SESSION_KEY = 'tolva.starterCards93.session';
const dismissedKey = (tip: Tip) => `tolva.starterCards93.dismissed.${tip}`;

/** A hidden tip may appear again on the next day. */
export const isStarterCardDismissedToday = (
  tip: Tip,
  storage: DeviceStorage = deviceStorage,
  now = new Date(),
): boolean => storage.read(dismissedKey(tip)) === dateKey(now);

/**
 * Each tip has its own key, and a new date overwrites the old one. Yesterday's date no longer
 * equals today's, so nothing has to be deleted.
 */
export function dismissStarterCardToday(
  tip: Tip,
  storage: DeviceStorage = deviceStorage,
  now = new Date(),
): void {
  storage.write(dismissedKey(tip), dateKey(now));
}

/**
 * Stored text that is not a known tip reads as null, as if this tab had shown none.
 */
export const readStarterSessionCard = (): Tip | null =>
  oneOf(tabStorage.read(SESSION_KEY), TIPS) ?? null;

export function writeStarterSessionCard(tip: Tip): void {
  tabStorage.write(SESSION_KEY, tip);
}
