import { useEffect, useState } from 'react';
import { isBotBusy } from '../../shell/engineState/threads/bots';
import type { EyeState } from '../eye/model/types';
import { type BotActivity, botMascotState } from './looks/botMascotState';

const doneDurationMs = 1800;

/**
 * Returns the state that a bot's face shows. After the bot has finished, it is "done" for a
 * moment.
 */
export function useMascotState(bot: BotActivity): EyeState {
  const isBusy = isBotBusy(bot);
  const [wasBusy, setWasBusy] = useState(isBusy);
  const [isDone, setDone] = useState(false);
  if (wasBusy !== isBusy) {
    setWasBusy(isBusy);
    setDone(!isBusy);
  }
  useEffect(() => {
    if (!isDone) return;
    const timer = window.setTimeout(() => setDone(false), doneDurationMs);
    return () => window.clearTimeout(timer);
  }, [isDone]);

  return isDone ? 'done' : botMascotState(bot);
}
