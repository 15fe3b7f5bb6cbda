import { hear } from '../../engine/pageEvents';
import type { EngineState, EngineValues } from '../engineState/types';

/** Names the session that the workspace runs on, or null without one. */
export function sessionKey(engine: EngineState): string | null {
  const { session } = engine.get();
  if (!session) return null;
  return session.kind === 'session' ? session.id : session.kind;
}

/** Names who uses the workspace, the same at each sign-in; null without a session. */
export function personName({ session }: Pick<EngineValues, 'session'>): string | null {
  return session && `${session.kind}-${session.kind === 'session' ? session.label : ''}`;
}

/**
 * Tells when the person at this page has signed out or another session has taken over. An expired
 * session alone says nothing: most often the same person signs in again.
 */
export function watchPerson(engine: EngineState, onLeave: () => void): () => void {
  let known = sessionKey(engine);
  const unsubscribe = engine.subscribe(() => {
    const key = sessionKey(engine);
    if (key === null || key === known) return;
    const isOther = known !== null;
    known = key;
    if (isOther) onLeave();
  });
  const stopHearing = hear('tolva:signed-out', onLeave);
  return () => {
    unsubscribe();
    stopHearing();
  };
}
