/*
 * Draws a number in a span and caps the text at a limit. By default 99 stays "99" and 100 becomes
 * "99+"; zero and negative numbers pass unchanged.
 */
import type { ComponentProps } from 'react';
import './CountBadge.css';

/** Shortens numbers above the limit, for example to "99+". */
export const formatCount = (value: number, max = 99): string =>
  value > max ? `${max}+` : String(value);

interface CountBadgeProps extends ComponentProps<'span'> {
  value: number;
  max?: number;
}

export function CountBadge({ value, max, className = '', ...rest }: CountBadgeProps) {
  return (
    <span className={`count ${className}`.trim()} {...rest}>
      {formatCount(value, max)}
    </span>
  );
}
