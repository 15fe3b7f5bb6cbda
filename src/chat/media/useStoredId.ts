import { useEffect, useRef } from 'react';
import type { Message } from '../../engine/records/types';
import { isLocalRow } from '../../shell/engineState/messages/messageCache';

/** Gives the id by which the engine knows a message; of one that is still being sent once it is stored. */
export function useStoredId(message: Message): () => Promise<string> {
  const waiting = useRef<((id: string) => void)[]>([]);
  const storedId = isLocalRow(message) ? null : message.id;

  useEffect(() => {
    if (storedId === null) return;
    for (const goOn of waiting.current.splice(0)) goOn(storedId);
  }, [storedId]);

  return () =>
    new Promise((resolve) => {
      if (storedId === null) waiting.current.push(resolve);
      else resolve(storedId);
    });
}
