import type { ComponentProps } from 'react';
import './Count.css';

/** Beyond `most` the exact number no longer matters. */
export const countText = (value: number, most = 99): string =>
  value > most ? `${most}+` : String(value);

interface CountProps extends ComponentProps<'span'> {
  value: number;
  most?: number;
}

/** A number in a small round mark. */
export function Count({ value, most, className = '', ...rest }: CountProps) {
  return (
    <span className={`count ${className}`.trim()} {...rest}>
      {countText(value, most)}
    </span>
  );
}
