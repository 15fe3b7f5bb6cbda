/*
 * Shows the status of a computer as a coloured chip, with the words and tone taken from
 * computerStatusBadge.
 */
import type { ComputerRecord } from './records';
import { computerStatusBadge, type StatusBadge } from './status';
import './computers.css';

/** A dot and a word. */
export function StatusChip({
  text,
  tone,
  pulse,
  ...marks
}: StatusBadge & { [mark: `data-${string}`]: string }) {
  return (
    <span className={`t21-status t21-status--${tone} ${pulse ? 'is-pulse' : ''}`.trim()} {...marks}>
      {text}
    </span>
  );
}

export function ComputerStatusPill({ computer }: { computer: ComputerRecord }) {
  // The action of the badge is left behind, since StatusChip spreads what it does not know onto
  // the span.
  const { text, tone, pulse } = computerStatusBadge(computer);
  return <StatusChip {...{ text, tone, pulse }} data-t21-status={computer.status} />;
}
