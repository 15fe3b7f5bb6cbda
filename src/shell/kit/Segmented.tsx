/*
 * Builds the choice from native radio inputs, so the browser handles the arrow keys. The parent
 * holds the chosen value: a click calls `onChange`, and the highlight moves when the new `value`
 * arrives.
 */
import { type ReactNode, useId } from 'react';
import './Segmented.css';

type DataAttributes = Record<`data-${string}`, string>;

interface SegmentedProps<T extends string> {
  /** The accessible name. */
  label: string;
  /**
   * Each `value` must be unique in the list, as it is also the React key. `marks` go on the label
   * of the option, not on its input.
   */
  options: readonly { value: T; label: ReactNode; marks?: DataAttributes }[];
  value: T;
  onChange: (value: T) => void;
  disabled?: boolean;
  className?: string;
  dataAttributes?: DataAttributes;
}

/** A choice between a few short options, all of which are visible. */
export function Segmented<T extends string>({
  label,
  options,
  value,
  onChange,
  disabled,
  className = '',
  dataAttributes,
}: SegmentedProps<T>) {
  // Unique per instance. Radio inputs with the same name in one form count as one group, so two
  // choices would clear each other.
  const name = useId();
  return (
    <div
      className={`segmented ${className}`.trim()}
      role="radiogroup"
      aria-label={label}
      {...dataAttributes}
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
