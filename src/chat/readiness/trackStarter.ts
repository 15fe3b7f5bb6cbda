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
import { getModelSelection } from './readModels';
import type { Readiness, ReadinessValues } from './types';

export interface StarterTracker extends Pick<Readiness, 'signedInToStarter'> {
  stop(): void;
}

const MINUTE = 60_000;

/**
 * Returns whether to show the status of the free messages. The status is also shown while the
 * service is paused, but not if the engine offers no free messages or the user does not need
 * them.
 */
const isStatusVisible = (status: StarterStatus): boolean =>
  status.available ? starterPhase(status) !== 'off' : status.reason === 'accounting_unavailable';

const isStarterError = ({ sendErrorRaw }: EngineValues) => /starter_/i.test(sendErrorRaw ?? '');

/** Keeps the number of remaining free messages up to date. */
export function trackStarter(engine: EngineState, state: Store<ReadinessValues>): StarterTracker {
  let status: StarterStatus | null = null;
  let last = engine.get();
  let requestNumber = 0;
  let resetTimer: ReturnType<typeof setTimeout> | undefined;

  function updateState(): void {
    const { isSponsored } = state.get();
    const instanceId = getModelSelection(engine.get())?.instanceId;
    state.set({
      starter: status && isStatusVisible(status) ? status : null,
      isOnStarter: isOnStarterModel(status, instanceId),
      isStarterBlocked: !isSponsored && isStarterBlocked(status, instanceId),
    });
  }

  /** Reloads the status when the daily limit resets. */
  function scheduleReset(): void {
    clearTimeout(resetTimer);
    if (!status?.available || starterPhase(status) !== 'daily_limit') return;
    const resetAt = Date.parse(status.dailyResetAtUtc ?? '');
    if (resetAt) resetTimer = setTimeout(refresh, Math.max(MINUTE, resetAt - Date.now()));
  }

  function setStatus(next: StarterStatus | null): void {
    status = next;
    scheduleReset();
    updateState();
  }

  async function refresh(): Promise<void> {
    if (engine.get().authPhase !== 'connected') return;
    requestNumber += 1;
    const ownNumber = requestNumber;
    const loaded = await loadStarter();
    if (ownNumber === requestNumber) setStatus(loaded.status);
  }

  function handleEngineChange(): void {
    const [before, now] = [last, engine.get()];
    last = now;
    const isConnected = now.authPhase === 'connected';
    if (!isConnected && before.authPhase === 'connected') {
      requestNumber += 1;
      setStatus(null);
    } else if (
      (isConnected && before.authPhase !== 'connected') ||
      (before.sending && !now.sending) ||
      // The engine counts a free message only when the answer begins, so the number is reloaded
      // again at the end of the turn.
      (before.busy && !now.busy && state.get().isOnStarter) ||
      (now.sendErrorRaw !== before.sendErrorRaw && isStarterError(now))
    ) {
      void refresh();
    }
    updateState();
  }

  const unsubscribers = [
    engine.subscribe(handleEngineChange),
    state.subscribe(updateState),
    onPageEvent('tolva:starter-refresh', () => void refresh()),
  ];
  updateState();
  void refresh();

  return {
    signedInToStarter(next) {
      const { accountLimit, anonLimit } = getStarterLimits();
      setStatus(next);
      const value0 = Math.max(0, accountLimit - anonLimit);
      engine.setNotice(translate('Вход выполнен: +{value0} сообщений Starter', { value0 }));
      void refresh();
    },
    stop() {
      requestNumber += 1;
      clearTimeout(resetTimer);
      for (const stop of unsubscribers) stop();
    },
  };
}
