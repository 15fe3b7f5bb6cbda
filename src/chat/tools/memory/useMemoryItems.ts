import { useEffect, useState } from 'react';
import { getMemory } from '../../../engine/endpoints/memory';
import type { EngineState, EngineValues } from '../../../shell/engineState/types';
import { useStore } from '../../../shell/kit/useStore';
import { type MemoryItem, memoryItemsFromNote } from './memoryItems';

const none: MemoryItem[] = [];

interface Known {
  botId: string;
  items: MemoryItem[];
}

/** The last turn of the open thread in which the bot has changed its memory. */
const lastNoted = ({ selectedMessages }: EngineValues) =>
  selectedMessages.findLast(({ digest }) => digest?.memory?.length)?.id;

/**
 * What the bot remembers, read anew when it has noted something, and each time the list or a window
 * opens or closes. Until the answer comes, the earlier one of the same bot stays: the list must not
 * vanish under the hand that opened it.
 */
export function useMemoryItems(engine: EngineState, botId: string, isOpen: boolean): MemoryItem[] {
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  const noted = useStore(engine, lastNoted);
  const [known, setKnown] = useState<Known | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: these read it anew
  useEffect(() => {
    if (!isConnected) return;
    let isCurrent = true;
    const take = (items: MemoryItem[]) => isCurrent && setKnown({ botId, items });
    getMemory(engine.api, botId).then(
      (memory) => take(memoryItemsFromNote(memory)),
      () => take(none),
    );
    return () => {
      isCurrent = false;
    };
  }, [engine, botId, isConnected, isOpen, noted]);

  return isConnected && known?.botId === botId ? known.items : none;
}
