import { useEffect, useState } from 'react';
import { getMemory } from '../../../engine/endpoints/memory';
import type { EngineState, EngineValues } from '../../../shell/engineState/types';
import { useStore } from '../../../shell/kit/useStore';
import { type MemoryItem, memoryItemsFromNote } from './memoryItems';

const noItems: MemoryItem[] = [];

interface LoadedItems {
  botId: string;
  items: MemoryItem[];
}

/** Returns the id of the latest message whose turn has changed the bot's memory. */
const findLastMemoryUpdate = ({ selectedMessages }: EngineValues) =>
  selectedMessages.findLast(({ digest }) => digest?.memory?.length)?.id;

/**
 * Loads what the bot remembers. Reloads when the bot has changed its memory, and when the list or
 * a dialog opens or closes. The previous items of the same bot stay visible meanwhile, so that
 * the open list does not disappear.
 */
export function useMemoryItems(engine: EngineState, botId: string, isOpen: boolean): MemoryItem[] {
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  const lastUpdateId = useStore(engine, findLastMemoryUpdate);
  const [loaded, setLoaded] = useState<LoadedItems | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `isOpen` and `lastUpdateId` load again
  useEffect(() => {
    if (!isConnected) return;
    let isCurrent = true;
    const setItems = (items: MemoryItem[]) => isCurrent && setLoaded({ botId, items });
    getMemory(engine.api, botId).then(
      (memory) => setItems(memoryItemsFromNote(memory)),
      () => setItems(noItems),
    );
    return () => {
      isCurrent = false;
    };
  }, [engine, botId, isConnected, isOpen, lastUpdateId]);

  return isConnected && loaded?.botId === botId ? loaded.items : noItems;
}
