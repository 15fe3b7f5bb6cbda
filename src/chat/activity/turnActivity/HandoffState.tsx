/*
 * Shows the state of a handoff as a status label and passes extra data attributes through to the
 * element.
 */
import type { Handoff } from '../../../engine/records/types';
import { handoffStateLabel } from './handoffLabels';

export function HandoffState({ handoff, ...data }: { handoff: Handoff }) {
  const label = handoffStateLabel(handoff);
  return (
    <span className={`handoff-state is-${handoff.state}`} role="status" title={label} {...data}>
      {label}
    </span>
  );
}
