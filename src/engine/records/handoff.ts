/*
 * Turns an unknown value into a Handoff, which needs an id and a known state, while invalid
 * optional details are left out one by one.
 */
import { cutText } from '../shortenText';
import { asCleanText, asRecord, nonEmptyText, oneOf } from './coerce';
import { copyNumbers } from './copyFields';
import type { Handoff } from './types';

const states: readonly Handoff['state'][] = ['claimed', 'working', 'waiting', 'done', 'failed'];
const waitingKinds = ['bot', 'person'] as const;

/** Reads the state of a task that was handed over to another bot or person. */
export function normalizeHandoff(value: unknown): Handoff | undefined {
  const raw = asRecord(value);
  const id = nonEmptyText(raw.id);
  const state = oneOf(raw.state, states);
  if (id === null || state === undefined) return undefined;
  const handoff: Handoff = { id, state };
  const waitingOn = asRecord(raw.waitingOn);
  const kind = oneOf(waitingOn.kind, waitingKinds);
  // Without a known kind, the name is ignored as well. With a known kind but no usable name, the
  // kind is kept alone.
  if (kind) {
    const name = asCleanText(waitingOn.name);
    handoff.waitingOn = name ? { kind, name } : { kind };
  }
  const why = asCleanText(raw.why);
  if (why) handoff.why = cutText(why, 500);
  copyNumbers(handoff, raw, ['at']);
  return handoff;
}
