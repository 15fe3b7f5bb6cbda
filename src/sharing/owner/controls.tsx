/*
 * Builds the rows of the share sheet from a common settings row with a different control at its
 * end: a switch, a lock, a group of choices or a select. The controls are all driven by their
 * props: they report a new value through onChange and change only when the parent passes it back.
 * Choices can also stand alone, and ChoiceRow wraps it in a row.
 */
import { Lock } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import { radioGroupArrowKeys } from '../../shell/kit/radioKeys';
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
      dataAttributes={marks}
      trailing={<Switch label={label} checked={isOn} onChange={onChange} testId={testId} />}
    />
  );
}

interface LockedRowProps {
  label: string;
  note: string;
  /**
   * Spread after the lock marker, so a 'data-r19-locked' given here replaces the empty default.
   */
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
      dataAttributes={{ 'data-r19-locked': '', ...marks }}
    />
  );
}

interface ChoicesProps<T extends string> {
  /** Its name for screen readers. */
  label: string;
  /**
   * An option with isOff stays visible but can be neither clicked nor focused.
   */
  options: readonly { value: T; label: ReactNode; marks?: Marks; isOff?: boolean }[];
  value: T;
  onChange: (value: T) => void;
  disabled?: boolean;
  /** Each option is reached by the Tab key, and arrow keys choose nothing. */
  byTab?: boolean;
  className?: string;
  marks?: Marks;
}

/**
 * Makes the selection follow the focus. A prevented default is taken as the sign that the helper
 * has handled the key, so this check must come after the call. Clicking the focused button then
 * runs its own onClick, and other keys keep their normal effect.
 */
function chooseByKey(event: KeyboardEvent<HTMLElement>): void {
  radioGroupArrowKeys(event);
  if (event.defaultPrevented) (document.activeElement as HTMLElement).click();
}

export function Choices<T extends string>({
  label,
  options,
  value,
  onChange,
  disabled = false,
  byTab = false,
  className = '',
  marks,
}: ChoicesProps<T>) {
  const open = options.filter(({ isOff }) => !isOff && !disabled);
  // The one option that Tab reaches, unless byTab is set. If the chosen option is off or missing,
  // the first open one takes its place, or the group could not be entered by keyboard: with a, b
  // (off) and c, the value c gives c, but b gives a. If the group is disabled, there is none.
  const stop = open.find((option) => option.value === value) ?? open[0];
  return (
    <div
      className={`segmented ${className}`.trim()}
      role="radiogroup"
      aria-label={label}
      aria-disabled={disabled || undefined}
      onKeyDown={byTab ? undefined : chooseByKey}
      {...marks}
    >
      {options.map((option) => (
        // biome-ignore lint/a11y/useSemanticElements: others find the choices as buttons
        <button
          key={option.value}
          type="button"
          role="radio"
          aria-checked={option.value === value}
          className={option.value === value ? 'segmented__option is-on' : 'segmented__option'}
          tabIndex={byTab || option === stop ? 0 : -1}
          disabled={disabled || option.isOff}
          onClick={() => onChange(option.value)}
          {...option.marks}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}

interface ChoiceRowProps<T extends string> extends ChoicesProps<T> {
  /** What stands before the choices, where it is not their name. */
  title?: string;
  note?: ReactNode;
}

/**
 * The label always names the group for screen readers, and also heads the row if there is no
 * title. An empty title counts as given and leaves the heading empty.
 */
export function ChoiceRow<T extends string>({ title, note, ...choice }: ChoiceRowProps<T>) {
  return (
    <SettingsRow label={title ?? choice.label} sub={note} trailing={<Choices {...choice} />} />
  );
}

interface SelectRowProps {
  label: string;
  options: readonly { id: string; label: string; marks?: Marks }[];
  /** Null while what was chosen is no longer there. */
  value: string | null;
  onChange: (id: string) => void;
  disabled?: boolean;
  marks: Marks;
}

/**
 * A null value selects an extra, disabled option that shows the label, and marks the field as
 * invalid. The option disappears as soon as there is a value, so the owner cannot return to it.
 */
export function SelectRow({ label, options, value, onChange, disabled, marks }: SelectRowProps) {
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
          {...marks}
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
