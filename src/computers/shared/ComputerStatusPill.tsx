/*
 * Turns the status badge of a computer into a coloured chip. `ComputerStatusPill` derives the text
 * and tone from the record, while `StatusChip` can be used directly for texts that are not a
 * computer status.
 */
import type { ComputerRecord } from './computerRecord';
import { computerStatusBadge, type StatusBadge } from './computerStatus';
import './computers.css';

export function StatusChip({
  text,
  tone,
  pulse,
  ...dataAttributes
}: StatusBadge & { [mark: `data-${string}`]: string }) {
  return (
    <span
      className={`t21-status t21-status--${tone} ${pulse ? 'is-pulse' : ''}`.trim()}
      {...dataAttributes}
    >
      {text}
    </span>
  );
}

export function ComputerStatusPill({ computer }: { computer: ComputerRecord }) {
  const { text, tone, pulse } = computerStatusBadge(computer);
  return <StatusChip {...{ text, tone, pulse }} data-t21-status={computer.status} />;
}
