import type { MessageParts } from '../wire';
import { type Fields, isRecord } from './http/input';
import { hashOf } from './ids';

const sortKeys = (_: string, value: unknown) =>
  isRecord(value) ? Object.fromEntries(Object.entries(value).sort()) : value;

/**
 * Returns a hash of what a message does or asks for: its call, or what its card changes itself. The
 * name of a routine is left out, because it may get a number.
 */
export function hashAction({ call, card }: Pick<MessageParts, 'call' | 'card'>): string | null {
  // An entry of the team memory can be accepted only once.
  if (card?.teamMemoryRequest) return null;
  const { prompt, schedule, isRemoved } = (card?.routineRequest ?? {}) as Fields;
  const change = schedule && [prompt, schedule, isRemoved];
  const action = call ? [call.name, call.act ?? call.input] : change;
  return action ? hashOf(JSON.stringify(action, sortKeys)) : null;
}
