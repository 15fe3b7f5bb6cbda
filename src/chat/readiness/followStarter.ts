/*
 * Loads the status of the free messages at the start and again after events that can change it,
 * such as a connection, a finished send or a refusal. A new status goes through take, which plans
 * the reload at the daily reset and lets show write the derived values to the store. A disconnect
 * clears the status.
 */
import { onPageEvent } from '../../engine/pageEvents';
import type { Store } from '../../engine/store';
import { translate } from '../../i18n/translate';
import { getStarterLimits } from '../../models/starter/limits';
import {
  isOnStarterModel,
  isStarterBlocked,
  loadStarter,
  type StarterStatus,
  starterPhase,
} from '../../models/starter/status';
import type { EngineState, EngineValues } from '../../shell/engineState/types';
import { selectionOf } from './readModels';
import type { Readiness, ReadinessValues } from './types';

export interface StarterFollower extends Pick<Readiness, 'signedInToStarter'> {
  stop(): void;
}

const MINUTE = 60_000;

/** A pause is told; an engine without free messages, and a user who needs none, hear nothing. */
const isToldOf = (status: StarterStatus): boolean =>
  status.available ? starterPhase(status) !== 'off' : status.reason === 'accounting_unavailable';

const isRefused = ({ sendErrorRaw }: EngineValues) => /starter_/i.test(sendErrorRaw ?? '');

/** Keeps true how many of the free messages are left. */
export function followStarter(engine: EngineState, state: Store<ReadinessValues>): StarterFollower {
  let status: StarterStatus | null = null;
  let last = engine.get();
  // Raised by a new load, a disconnect and stop. A load that returns to find another number here
  // drops its result, so a slow reply cannot overwrite a newer one.
  let latest = 0;
  let nextDay: ReturnType<typeof setTimeout> | undefined;

  // Also runs on changes of the store it writes to, because isSponsored comes from there. With the
  // same inputs it writes the same values, the status object included.
  function show(): void {
    const { isSponsored } = state.get();
    const instanceId = selectionOf(engine.get())?.instanceId;
    state.set({
      starter: status && isToldOf(status) ? status : null,
      isOnStarter: isOnStarterModel(status, instanceId),
      isStarterBlocked: !isSponsored && isStarterBlocked(status, instanceId),
    });
  }

  /** Nobody has to press anything to write on the next day. */
  function waitForNextDay(): void {
    // Comes before the early return, so that a status without a daily limit also cancels the old
    // timer.
    clearTimeout(nextDay);
    if (!status?.available || starterPhase(status) !== 'daily_limit') return;
    const resetAt = Date.parse(status.dailyResetAtUtc ?? '');
    // A date that cannot be parsed is NaN and sets no timer. A reset 10 seconds ahead, or already
    // past, still waits 60,000 ms, which keeps reloads from following each other closely.
    if (resetAt) nextDay = setTimeout(refresh, Math.max(MINUTE, resetAt - Date.now()));
  }

  function take(next: StarterStatus | null): void {
    status = next;
    waitForNextDay();
    show();
  }

  async function refresh(): Promise<void> {
    if (engine.get().authPhase !== 'connected') return;
    latest += 1;
    const own = latest;
    const loaded = await loadStarter();
    if (own === latest) take(loaded.status);
  }

  function follow(): void {
    const [before, now] = [last, engine.get()];
    last = now;
    const isConnected = now.authPhase === 'connected';
    if (!isConnected && before.authPhase === 'connected') {
      latest += 1;
      take(null);
    } else if (
      (isConnected && before.authPhase !== 'connected') ||
      (before.sending && !now.sending) ||
      // The engine counts a message when its answer begins, which may be after it was taken in.
      (before.busy && !now.busy && state.get().isOnStarter) ||
      (now.sendErrorRaw !== before.sendErrorRaw && isRefused(now))
    ) {
      void refresh();
    }
    show();
  }

  const stops = [
    engine.subscribe(follow),
    state.subscribe(show),
    onPageEvent('tolva:starter-refresh', () => void refresh()),
  ];
  show();
  void refresh();

  return {
    signedInToStarter(next) {
      const { accountLimit, anonLimit } = getStarterLimits();
      take(next);
      // Limits of 30 with an account and 10 without give +20; the result does not fall below 0.
      const value0 = Math.max(0, accountLimit - anonLimit);
      engine.setNotice(translate('Вход выполнен: +{value0} сообщений Starter', { value0 }));
      void refresh();
    },
    stop() {
      latest += 1;
      clearTimeout(nextDay);
      for (const stop of stops) stop();
    },
  };
}
