const calls = new Set<object>();

/** Keeps the chat from reading answers aloud during a call. Returns a function that ends this. */
export function muteChat(): () => void {
  const call = {};
  calls.add(call);
  return () => void calls.delete(call);
}

export const isChatMuted = (): boolean => calls.size > 0;
