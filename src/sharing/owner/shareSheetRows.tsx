/*
 * Renders the rows of the share sheet: switches, locked settings, segmented choices and select
 * boxes. The rows hold no state; the parent passes the value and gets each change through a
 * callback. `SettingsRow` provides the layout, and the control goes into its trailing slot. The
 * segmented choice also works without a row, and manages keyboard focus itself.
 */
import { Lock } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import { radioGroupArrowKeys } from '../../shell/kit/radioKeys';
import { SelectBox } from '../../shell/kit/SelectBox';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Switch } from '../../shell/kit/Switch';

/** Data attributes by which code outside the client finds a row. */
type DataAttributes = Record<`data-${string}`, string>;

interface ToggleRowProps {
  label: string;
  note?: ReactNode;
  isOn: boolean;
  onChange: (isOn: boolean) => void;
  testId: string;
  dataAttributes?: DataAttributes;
}

/**
 * The label is passed twice, as the visible title and to the switch itself.
 */
export function ToggleRow({ label, note, isOn, onChange, testId, dataAttributes }: ToggleRowProps) {
  return (
    <SettingsRow
      className="r19-adv-row"
      label={label}
      sub={note}
      dataAttributes={dataAttributes}
      trailing={<Switch label={label} checked={isOn} onChange={onChange} testId={testId} />}
    />
  );
}

interface LockedRowProps {
  label: string;
  note: string;
  dataAttributes?: DataAttributes;
}

/** A setting that cannot be changed, with the reason. */
export function LockedRow({ label, note, dataAttributes }: LockedRowProps) {
  // The attributes of the caller are spread last, so they can replace the value of
  // `data-r19-locked`.
  return (
    <SettingsRow
      className="r19-adv-row is-locked"
      label={label}
      sub={note}
      trailing={<Lock aria-hidden="true" />}
      dataAttributes={{ 'data-r19-locked': '', ...dataAttributes }}
    />
  );
}

interface ChoicesProps<T extends string> {
  /** The accessible name. */
  label: string;
  options: readonly {
    value: T;
    label: ReactNode;
    dataAttributes?: DataAttributes;
    isDisabled?: boolean;
  }[];
  /**
   * If no option has this value, none is checked, and the first enabled option becomes the tab
   * stop.
   */
  value: T;
  onChange: (value: T) => void;
  disabled?: boolean;
  /** Each option is a tab stop, and arrow keys do not select. */
  hasTabStops?: boolean;
  className?: string;
  dataAttributes?: DataAttributes;
}

/**
 * Treats a prevented default as the sign that `radioGroupArrowKeys` handled the key, and clicks
 * the element that then has the focus. The click runs the same `onChange` as the mouse. Other
 * keys, such as Tab, must not reach the click, or they would select an option.
 */
function selectWithArrowKeys(event: KeyboardEvent<HTMLElement>): void {
  radioGroupArrowKeys(event);
  if (event.defaultPrevented) (document.activeElement as HTMLElement).click();
}

export function Choices<T extends string>({
  label,
  options,
  value,
  onChange,
  disabled = false,
  hasTabStops = false,
  className = '',
  dataAttributes,
}: ChoicesProps<T>) {
  const enabled = options.filter(({ isDisabled }) => !isDisabled && !disabled);
  // A radio group has one tab stop. If the selected option is disabled, the first enabled one
  // takes over; otherwise Tab could not reach the group. With `a` selected but disabled and `b`
  // and `c` enabled, the stop is `b`. In a disabled group the list is empty and no option matches.
  const tabStop = enabled.find((option) => option.value === value) ?? enabled[0];
  return (
    <div
      className={`segmented ${className}`.trim()}
      role="radiogroup"
      aria-label={label}
      aria-disabled={disabled || undefined}
      onKeyDown={hasTabStops ? undefined : selectWithArrowKeys}
      {...dataAttributes}
    >
      {options.map((option) => (
        // biome-ignore lint/a11y/useSemanticElements: with `hasTabStops` each option is a tab stop, which native radio buttons cannot be
        <button
          key={option.value}
          type="button"
          role="radio"
          aria-checked={option.value === value}
          className={option.value === value ? 'segmented__option is-on' : 'segmented__option'}
          tabIndex={hasTabStops || option === tabStop ? 0 : -1}
          disabled={disabled || option.isDisabled}
          onClick={() => onChange(option.value)}
          {...option.dataAttributes}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}

interface ChoiceRowProps<T extends string> extends ChoicesProps<T> {
  /** The visible title, if it differs from the accessible name. */
  title?: string;
  note?: ReactNode;
}

/**
 * `title` replaces only the visible text. The radio group still gets `label` as its accessible
 * name.
 */
export function ChoiceRow<T extends string>({ title, note, ...choice }: ChoiceRowProps<T>) {
  return (
    <SettingsRow label={title ?? choice.label} sub={note} trailing={<Choices {...choice} />} />
  );
}

interface SelectRowProps {
  label: string;
  options: readonly { id: string; label: string; dataAttributes?: DataAttributes }[];
  /** Null if the selected option is no longer available. */
  value: string | null;
  onChange: (id: string) => void;
  disabled?: boolean;
  dataAttributes: DataAttributes;
}

export function SelectRow({
  label,
  options,
  value,
  onChange,
  disabled,
  dataAttributes,
}: SelectRowProps) {
  // A null value becomes the empty string, which matches the extra option that shows the label.
  // That option is disabled, so it cannot be picked, and it disappears once the parent passes an
  // id. The select box is marked invalid in the meantime.
  return (
    <SettingsRow
      label={label}
      trailing={
        <SelectBox
          aria-label={label}
          aria-invalid={value === null || undefined}
          value={value ?? ''}
          disabled={disabled}
          onChange={({ target }) => onChange(target.value)}
          {...dataAttributes}
        >
          {value === null && (
            <option value="" disabled>
              {label}
            </option>
          )}
          {options.map((option) => (
            <option key={option.id} value={option.id} {...option.dataAttributes}>
              {option.label}
            </option>
          ))}
        </SelectBox>
      }
    />
  );
}
