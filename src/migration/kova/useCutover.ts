import { useCallback, useEffect, useReducer, useRef, useState } from 'react';
import { importErrorText } from '../hub/importErrorText';
import {
  type CutoverOverride,
  canActivateCutover,
  cutoverDetection,
  cutoverPanelInitialState,
  cutoverScheduleCount,
  type Detection,
  shadowCutoverReducer,
} from './cutover';
import {
  activateKovaParallel,
  activateKovaShadow,
  type KovaActivationResult,
  readKovaCutoverStatus,
  syncKovaIncremental,
} from './kovaClient';
import type { ShadowCutover, ShadowMode } from './kovaRecords';

export interface CutoverBot {
  botId: string;
  sourceBotId: string;
  sourceDir?: string;
  shadow: ShadowCutover | undefined;
  /** The number of paused schedules that the parent component knows about. */
  pausedCount: number;
  /** Called after the schedules were activated. */
  onStage?: (change: CutoverOverride) => void;
}

/** Holds the state of moving a bot's schedules from Kova to Tolva. */
export function useCutover(bot: CutoverBot) {
  const { botId, sourceBotId, sourceDir, shadow, onStage } = bot;
  const [state, dispatch] = useReducer(shadowCutoverReducer, shadow, cutoverPanelInitialState);
  const [schedules] = useState(() => cutoverScheduleCount(shadow, bot.pausedCount));
  const [mode, setMode] = useState<ShadowMode>(shadow?.mode ?? 'exclusive');
  const [detection, setDetection] = useState<Detection>('idle');
  const [isChecking, setChecking] = useState(false);
  const [isActivatingParallel, setActivatingParallel] = useState(false);
  // A ref, because a second click may come before the next render.
  const isSwitching = useRef(false);
  const wasAutoConfirmed = useRef(false);
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  const isActive = state.stage === 'active_in_tolva';
  const isReady = schedules === 0;

  /** Checks whether the schedules are paused in Kova, if the engine can detect that. */
  const check = useCallback(async (): Promise<boolean> => {
    setChecking(true);
    const status = await readKovaCutoverStatus(sourceDir);
    if (!isOpen.current) return false;
    setChecking(false);
    const result = cutoverDetection(status, sourceBotId, wasAutoConfirmed.current);
    wasAutoConfirmed.current = result.autoConfirmed;
    if (result.confirm !== undefined) dispatch({ type: 'confirm', value: result.confirm });
    setDetection(result.detect);
    return result.detect === 'detected';
  }, [sourceBotId, sourceDir]);

  // Checks again when the user returns to this window, because they may have paused the schedules
  // in Kova.
  const isWatching = !isReady && !isActive && mode === 'exclusive';
  useEffect(() => {
    if (!isWatching) return;
    void check();
    window.addEventListener('focus', check);
    return () => window.removeEventListener('focus', check);
  }, [isWatching, check]);

  const completeActivation = (result: KovaActivationResult, activeMode: ShadowMode) => {
    dispatch({ type: 'activated', result });
    if (result.shadow_cutover?.stage !== 'active_in_tolva') return;
    setMode(activeMode);
    onStage?.({ stage: 'active_in_tolva', mode: activeMode });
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
    isActivatingParallel,
    canActivate: canActivateCutover(state),

    confirm(value: boolean) {
      wasAutoConfirmed.current = false;
      dispatch({ type: 'confirm', value });
    },

    async activate() {
      if (!canActivateCutover(state) || isSwitching.current) return;
      isSwitching.current = true;
      try {
        // The schedules may have been resumed in Kova since the last check.
        if (wasAutoConfirmed.current && !(await check())) return;
        dispatch({ type: 'start' });
        completeActivation(
          await activateKovaShadow({ botId, sourceDir, confirmed: true }),
          'exclusive',
        );
      } catch (error) {
        fail(error);
      } finally {
        isSwitching.current = false;
      }
    },

    async activateParallel() {
      if (isActivatingParallel || isActive) return;
      setActivatingParallel(true);
      try {
        completeActivation(await activateKovaParallel({ botId, sourceDir }), 'parallel_both');
      } catch (error) {
        fail(error);
      } finally {
        setActivatingParallel(false);
      }
    },

    async sync() {
      const { archive, shadow_cutover } = await syncKovaIncremental(bot);
      dispatch({ type: 'synced', cutover: shadow_cutover });
      return archive;
    },
  };
}

export type Cutover = ReturnType<typeof useCutover>;
