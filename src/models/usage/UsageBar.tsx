import { clampPercent } from './planWindows';

interface UsageBarProps {
  percent: number;
  /** Its name for screen readers; without one it only repeats what stands beside it. */
  label?: string;
  role?: 'progressbar' | 'meter';
  /** Grows warmer as it fills. */
  isLimit?: boolean;
}

const toneOf = (percent: number): string => {
  if (percent >= 90) return 'is-danger';
  return percent >= 70 ? 'is-warning' : '';
};

export function UsageBar({ percent, label, role = 'progressbar', isLimit = true }: UsageBarProps) {
  const width = clampPercent(percent);
  const values = { 'aria-valuemin': 0, 'aria-valuemax': 100, 'aria-valuenow': width };
  const told = label ? { role, 'aria-label': label, ...values } : { 'aria-hidden': true };
  return (
    <span className={`usage-bar ${isLimit ? toneOf(width) : ''}`.trim()} {...told}>
      <span style={{ width: `${width}%` }} />
    </span>
  );
}
