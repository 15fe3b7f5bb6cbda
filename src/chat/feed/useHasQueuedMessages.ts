import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';

/** Returns true if the outbox of this device holds a message for the thread. */
export function useHasQueuedMessages(): boolean {
  const { engine, outbox } = useChat();
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  return useStore(outbox, ({ items }) => items.some((item) => item.threadId === threadId));
}
