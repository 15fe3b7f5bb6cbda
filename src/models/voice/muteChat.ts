const calls = new Set<object>();

/**
 * Stops the chat from reading answers aloud, for example during a call. Returns a function that
 * allows it again.
 */
export function muteChat(): () => void {
  const call = {};
  calls.add(call);
  return () => void calls.delete(call);
}

export const isChatMuted = (): boolean => calls.size > 0;
