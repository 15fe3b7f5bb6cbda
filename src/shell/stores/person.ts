import { onPageEvent } from '../../engine/pageEvents';
import type { EngineState, EngineValues } from '../engineState/types';

/** Identifies the session of the workspace. Returns null without a session. */
export function getSessionKey(engine: EngineState): string | null {
  const { session } = engine.get();
  if (!session) return null;
  return session.kind === 'session' ? session.id : session.kind;
}

/**
 * Identifies the person who uses the workspace, with the same key for each sign-in. Returns null
 * without a session.
 */
export function getPersonKey({ session }: Pick<EngineValues, 'session'>): string | null {
  return session && `${session.kind}-${session.kind === 'session' ? session.label : ''}`;
}

/**
 * Calls `onLeave` when the person has signed out or another session has replaced theirs. An
 * expired session does not count, because usually the same person signs in again.
 */
export function onPersonChange(engine: EngineState, onLeave: () => void): () => void {
  let known = getSessionKey(engine);
  const unsubscribe = engine.subscribe(() => {
    const key = getSessionKey(engine);
    if (key === null || key === known) return;
    const isOther = known !== null;
    known = key;
    if (isOther) onLeave();
  });
  const stopListening = onPageEvent('tolva:signed-out', onLeave);
  return () => {
    unsubscribe();
    stopListening();
  };
}
