import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';

/** Whether a message of this thread still waits on the device. */
export function useHasWaiting(): boolean {
  const { engine, outbox } = useChat();
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  return useStore(outbox, ({ items }) => items.some((item) => item.threadId === threadId));
}
