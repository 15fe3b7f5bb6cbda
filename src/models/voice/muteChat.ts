import { createStore } from '../../engine/store';

/** The calls of this page, which use the microphone and the loudspeaker. */
export const runningCalls = createStore<{ calls: object[] }>({ calls: [] });

/**
 * Stops the chat from reading answers aloud during a call. Returns a function that allows it
 * again.
 */
export function muteChat(): () => void {
  const call = {};
  runningCalls.set(({ calls }) => ({ calls: [...calls, call] }));
  return () =>
    runningCalls.set(({ calls }) => ({ calls: calls.filter((other) => other !== call) }));
}

export const isChatMuted = (): boolean => runningCalls.get().calls.length > 0;
