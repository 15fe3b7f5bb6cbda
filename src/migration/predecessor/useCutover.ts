/*
 * Carries one bot's schedules from Kova to Tolva, either exclusively or with both running in
 * parallel. A check asks the engine for the status in Kova and feeds the finding to the reducer,
 * whose state decides whether activate may run. Both activate and share end in finish or fail,
 * which pass the outcome back to the reducer. Refs hold what async code must read at once, without
 * waiting for a render.
 */
import { useCallback, useEffect, useReducer, useRef, useState } from 'react';
import { importErrorText } from '../hub/importErrorText';
import {
  activateKovaParallel,
  activateKovaShadow,
  type KovaActivationResult,
  readKovaCutoverStatus,
  syncKovaIncremental,
} from './client';
import {
  type CutoverOverride,
  canActivateCutover,
  cutoverDetection,
  cutoverPanelInitialState,
  cutoverScheduleCount,
  type Detection,
  shadowCutoverReducer,
} from './cutover';
import type { ShadowCutover, ShadowMode } from './records';

export interface CutoverBot {
  botId: string;
  sourceBotId: string;
  sourceDir?: string;
  shadow: ShadowCutover | undefined;
  /** How many schedules the caller knows of. */
  pausedCount: number;
  /** Hears of the switch. */
  onStage?: (change: CutoverOverride) => void;
}

/** The switch of one bot's schedules from Kova to Tolva. */
export function useCutover(bot: CutoverBot) {
  const { botId, sourceBotId, sourceDir, shadow, onStage } = bot;
  const [state, dispatch] = useReducer(shadowCutoverReducer, shadow, cutoverPanelInitialState);
  // Counted once on mount, so later changes to shadow or pausedCount do not move isReady.
  const [schedules] = useState(() => cutoverScheduleCount(shadow, bot.pausedCount));
  const [mode, setMode] = useState<ShadowMode>(shadow?.mode ?? 'exclusive');
  const [detection, setDetection] = useState<Detection>('idle');
  const [isChecking, setChecking] = useState(false);
  const [isSharing, setSharing] = useState(false);
  // Two presses may come before the next drawing.
  const isSwitching = useRef(false);
  // True while the confirmation comes from a check and not from the user. Then activate checks
  // again before it switches; a confirmation by hand clears it and skips that second look.
  const wasAutoConfirmed = useRef(false);
  const isOpen = useRef(true);
  useEffect(() => {
    // Set again on every mount, because React's Strict Mode runs the cleanup once and mounts again
    // with the same ref. Otherwise check would drop each answer.
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  const isActive = state.stage === 'active_in_tolva';
  const isReady = schedules === 0;

  /** Whether the schedules stand still in Kova, as far as the engine can see. */
  const check = useCallback(async (): Promise<boolean> => {
    setChecking(true);
    const status = await readKovaCutoverStatus(sourceDir);
    // False also stops an activate that waits for this check, so nothing is switched after the
    // panel has closed.
    if (!isOpen.current) return false;
    setChecking(false);
    const found = cutoverDetection(status, sourceBotId, wasAutoConfirmed.current);
    wasAutoConfirmed.current = found.autoConfirmed;
    if (found.confirm !== undefined) dispatch({ type: 'confirm', value: found.confirm });
    setDetection(found.detect);
    // Returned as well as stored, since activate cannot see the new detection state within its own
    // closure.
    return found.detect === 'detected';
  }, [sourceBotId, sourceDir]);

  // Whoever comes back from Kova's window has perhaps just paused them there.
  const isWatching = !isReady && !isActive && mode === 'exclusive';
  useEffect(() => {
    if (!isWatching) return;
    void check();
    window.addEventListener('focus', check);
    return () => window.removeEventListener('focus', check);
  }, [isWatching, check]);

  const finish = (result: KovaActivationResult, active: ShadowMode) => {
    dispatch({ type: 'activated', result });
    // The reducer gets every result, but the mode and the caller change only when the engine
    // reports the active stage.
    if (result.shadow_cutover?.stage !== 'active_in_tolva') return;
    setMode(active);
    onStage?.({ stage: 'active_in_tolva', mode: active });
  };
  const fail = (error: unknown) => dispatch({ type: 'failed', message: importErrorText(error) });

  return {
    ...state,
    schedules,
    isActive,
    isReady,
    mode,
    setMode,
    detection,
    isChecking,
    check,
    isSharing,
    canActivate: canActivateCutover(state),

    confirm(value: boolean) {
      wasAutoConfirmed.current = false;
      dispatch({ type: 'confirm', value });
    },

    async activate() {
      if (!canActivateCutover(state) || isSwitching.current) return;
      isSwitching.current = true;
      try {
        // Kova may have gone on since the engine looked.
        if (wasAutoConfirmed.current && !(await check())) return;
        // Comes after the repeated check, so a check that finds nothing leaves without starting;
        // the finally block still frees the switch.
        dispatch({ type: 'start' });
        finish(await activateKovaShadow({ botId, sourceDir, confirmed: true }), 'exclusive');
      } catch (error) {
        fail(error);
      } finally {
        isSwitching.current = false;
      }
    },

    async share() {
      if (isSharing || isActive) return;
      setSharing(true);
      try {
        finish(await activateKovaParallel({ botId, sourceDir }), 'parallel_both');
      } catch (error) {
        fail(error);
      } finally {
        setSharing(false);
      }
    },

    async sync() {
      // A failure is not caught here and reaches the caller; the reducer then keeps its state.
      const { archive, shadow_cutover } = await syncKovaIncremental(bot);
      dispatch({ type: 'synced', cutover: shadow_cutover });
      return archive;
    },
  };
}

export type Cutover = ReturnType<typeof useCutover>;
