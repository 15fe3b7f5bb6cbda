import { Lock } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { Segmented } from '../../shell/kit/Segmented';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Switch } from '../../shell/kit/Switch';

/** The rows of the share sheet. */

/** Data attributes by which others find a row. */
type Marks = Record<`data-${string}`, string>;

interface ToggleRowProps {
  label: string;
  note?: ReactNode;
  isOn: boolean;
  onChange: (isOn: boolean) => void;
  testId: string;
  marks?: Marks;
}

export function ToggleRow({ label, note, isOn, onChange, testId, marks }: ToggleRowProps) {
  return (
    <SettingsRow
      className="r19-adv-row"
      label={label}
      sub={note}
      marks={marks}
      trailing={<Switch label={label} checked={isOn} onChange={onChange} testId={testId} />}
    />
  );
}

interface LockedRowProps {
  label: string;
  note: string;
  marks?: Marks;
}

/** What stays as it is, and why. */
export function LockedRow({ label, note, marks }: LockedRowProps) {
  return (
    <SettingsRow
      className="r19-adv-row is-locked"
      label={label}
      sub={note}
      trailing={<Lock aria-hidden="true" />}
      marks={{ 'data-r19-locked': '', ...marks }}
    />
  );
}

interface ChoiceRowProps<T extends string> extends ComponentProps<typeof Segmented<T>> {
  note?: ReactNode;
}

export function ChoiceRow<T extends string>({ note, ...choice }: ChoiceRowProps<T>) {
  return <SettingsRow label={choice.label} sub={note} trailing={<Segmented {...choice} />} />;
}

interface SelectRowProps {
  label: string;
  options: readonly { id: string; label: string; marks?: Marks }[];
  /** Null while what was chosen is no longer there. */
  value: string | null;
  onChange: (id: string) => void;
  disabled?: boolean;
  mark: `data-${string}`;
}

export function SelectRow({ label, options, value, onChange, disabled, mark }: SelectRowProps) {
  return (
    <SettingsRow
      label={label}
      trailing={
        <select
          className="text-input"
          aria-label={label}
          aria-invalid={value === null || undefined}
          value={value ?? ''}
          disabled={disabled}
          onChange={({ target }) => onChange(target.value)}
          {...{ [mark]: '' }}
        >
          {value === null && (
            <option value="" disabled>
              {label}
            </option>
          )}
          {options.map((option) => (
            <option key={option.id} value={option.id} {...option.marks}>
              {option.label}
            </option>
          ))}
        </select>
      }
    />
  );
}
