import { useEffect, useState } from 'react';
import { isBotBusy } from '../../shell/engineState/threads/bots';
import type { EyeState } from '../eye/model/types';
import { type BotActivity, botMascotState } from './looks/liveState';

const doneMs = 1800;

/** What the face of a bot shows; for a moment after its work, that it is done. */
export function useLiveState(bot: BotActivity): EyeState {
  const isBusy = isBotBusy(bot);
  const [wasBusy, setWasBusy] = useState(isBusy);
  const [isDone, setDone] = useState(false);
  if (wasBusy !== isBusy) {
    setWasBusy(isBusy);
    setDone(!isBusy);
  }
  useEffect(() => {
    if (!isDone) return;
    const timer = window.setTimeout(() => setDone(false), doneMs);
    return () => window.clearTimeout(timer);
  }, [isDone]);

  return isDone ? 'done' : botMascotState(bot);
}
