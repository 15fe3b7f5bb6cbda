/*
 * Keeps the second pane's target in React state and mirrors it to device storage. Once bots are
 * loaded, a target whose bot is missing is replaced by the stored one or, failing that, by the
 * default.
 */
import { useEffect, useState } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';
import { secondPaneKey } from '../../shell/engineState/threads/openThreadStorage';
import type { EngineState } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import { defaultSplitTarget, parseStoredSplitTarget, type SplitTarget } from './splitTargets';

/** The thread of the second pane. The last choice is kept as long as its bot exists. */
export function useSplitTarget(engine: EngineState) {
  const bots = useStore(engine, (state) => state.bots);
  const selection = useStore(engine, (state) => state.selection);
  const [chosen, setTarget] = useState<SplitTarget | null>(null);
  let target = chosen;
  if (bots.length > 0 && !bots.some(({ id }) => id === chosen?.botId)) {
    target =
      parseStoredSplitTarget(deviceStorage.read(secondPaneKey), bots) ??
      defaultSplitTarget(bots, selection);
    // Setting state while rendering makes React render again at once. The new target belongs to a
    // listed bot, so the condition is then false and the rendering does not loop.
    setTarget(target);
  }
  // A null target is not written, so the stored choice survives while the bots are loading.
  useEffect(() => {
    if (target) deviceStorage.write(secondPaneKey, JSON.stringify(target));
  }, [target]);
  return [target, setTarget] as const;
}
