const calls = new Set<object>();

/** While a call speaks and listens, the chat reads no answers aloud. Gives the way to end that. */
export function silenceChat(): () => void {
  const call = {};
  calls.add(call);
  return () => void calls.delete(call);
}

export const isChatSilent = (): boolean => calls.size > 0;
