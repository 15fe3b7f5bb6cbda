import { clampPercent } from './planWindows';

interface UsageBarProps {
  percent: number;
  /**
   * The label for screen readers. Without it they skip the bar, because the text beside it says
   * the same.
   */
  label?: string;
  role?: 'progressbar' | 'meter';
  /** True if 100 % is a limit. The bar then changes its color as it fills. */
  isLimit?: boolean;
}

const getToneClass = (percent: number): string => {
  if (percent >= 90) return 'is-danger';
  return percent >= 70 ? 'is-warning' : '';
};

export function UsageBar({ percent, label, role = 'progressbar', isLimit = true }: UsageBarProps) {
  const width = clampPercent(percent);
  const values = { 'aria-valuemin': 0, 'aria-valuemax': 100, 'aria-valuenow': width };
  const accessibilityProps = label
    ? { role, 'aria-label': label, ...values }
    : { 'aria-hidden': true };
  return (
    <span
      className={`usage-bar ${isLimit ? getToneClass(width) : ''}`.trim()}
      {...accessibilityProps}
    >
      <span style={{ width: `${width}%` }} />
    </span>
  );
}
