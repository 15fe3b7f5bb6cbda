import { describeError } from '../../engine/describeError';
import { EngineError } from '../../engine/errors';
import type { EngineState, EngineValues } from '../engineState/types';

type Engine = Pick<EngineState, 'get' | 'setNotice'>;

/** Shows the words with which the engine would reject a change. */
export const showRefusal = (engine: Engine, code: 'not_allowed' | 'offline_mode'): void =>
  void describeError(new EngineError('', 0, code)).then(engine.setNotice);

/**
 * True if this device may only chat and approve. An engine that sends no scopes allows everything.
 */
export function isLimitedDevice({ session }: Pick<EngineValues, 'session'>): boolean {
  const scopes = session && 'scopes' in session ? session.scopes : [];
  return scopes.length > 0 && !scopes.includes('admin');
}

/**
 * Returns true, and tells the user why, if this device may only chat and approve. Call it before a
 * form opens that the engine would reject.
 */
export function refuseOnLimitedDevice(engine: Engine): boolean {
  const isLimited = isLimitedDevice(engine.get());
  if (isLimited) showRefusal(engine, 'not_allowed');
  return isLimited;
}
