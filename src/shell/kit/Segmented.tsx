import { type ReactNode, useId } from 'react';
import './Segmented.css';

type Marks = Record<`data-${string}`, string>;

interface SegmentedProps<T extends string> {
  /** Its name for screen readers. */
  label: string;
  options: readonly { value: T; label: ReactNode; marks?: Marks }[];
  value: T;
  onChange: (value: T) => void;
  disabled?: boolean;
  className?: string;
  marks?: Marks;
}

/** One of a few short choices, all in view. */
export function Segmented<T extends string>({
  label,
  options,
  value,
  onChange,
  disabled,
  className = '',
  marks,
}: SegmentedProps<T>) {
  const name = useId();
  return (
    <div
      className={`segmented ${className}`.trim()}
      role="radiogroup"
      aria-label={label}
      {...marks}
    >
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
