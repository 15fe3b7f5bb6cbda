import { type ReactNode, useId } from 'react';
import './Segmented.css';

interface SegmentedProps<T extends string> {
  /** Its name for screen readers. */
  label: string;
  options: readonly { value: T; label: ReactNode; marks?: Record<`data-${string}`, string> }[];
  value: T;
  onChange: (value: T) => void;
  disabled?: boolean;
}

/** One of a few short choices, all in view. */
export function Segmented<T extends string>({
  label,
  options,
  value,
  onChange,
  disabled,
}: SegmentedProps<T>) {
  const name = useId();
  return (
    <div className="segmented" role="radiogroup" aria-label={label}>
      {options.map((option) => (
        <label
          key={option.value}
          className={option.value === value ? 'segmented__option is-on' : 'segmented__option'}
          {...option.marks}
        >
          <input
            type="radio"
            name={name}
            value={option.value}
            checked={option.value === value}
            disabled={disabled}
            onChange={() => onChange(option.value)}
          />
          {option.label}
        </label>
      ))}
    </div>
  );
}
