import { useEffect, useRef } from 'react';
import type { Message } from '../../engine/records/types';
import { isLocalRow } from '../../shell/engineState/messages/messageCache';

/**
 * Returns a function that resolves to the engine's id of the message. For a message that is still
 * being sent, it waits until the engine has stored it.
 */
export function useStoredId(message: Message): () => Promise<string> {
  const pendingCallbacks = useRef<((id: string) => void)[]>([]);
  const storedId = isLocalRow(message) ? null : message.id;

  useEffect(() => {
    if (storedId === null) return;
    for (const callback of pendingCallbacks.current.splice(0)) callback(storedId);
  }, [storedId]);

  return () =>
    new Promise((resolve) => {
      if (storedId === null) pendingCallbacks.current.push(resolve);
      else resolve(storedId);
    });
}
