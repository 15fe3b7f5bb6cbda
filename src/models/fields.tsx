import type { ComponentProps, ReactNode } from 'react';
import { TextField } from '../shell/kit/TextField';

/** Data attributes of a control. */
type Marks = { [name: `data-${string}`]: string | undefined };

/** A number within its bounds; the fallback for what is none. */
export const clampNumber = (value: number, min: number, max: number, fallback: number): number =>
  Number.isFinite(value) ? Math.min(Math.max(value, min), max) : fallback;

interface NumberFieldProps {
  label: string;
  value: string;
  min: number;
  max: number;
  step?: number;
  placeholder?: string;
  hint?: string;
  /** An attribute by which the field is found. */
  mark?: `data-${string}`;
  onChange: (text: string) => void;
}

/** Shows its bounds and leaves it to the save to keep them. */
export function NumberField({ mark, onChange, step = 1, ...rest }: NumberFieldProps) {
  return (
    <TextField
      {...rest}
      {...(mark && { [mark]: '' })}
      type="number"
      inputMode="decimal"
      step={step}
      onChange={({ target }) => onChange(target.value)}
    />
  );
}

/** A key or token: it goes to the engine and never comes back. */
export function SecretField({
  onChange,
  ...rest
}: Omit<ComponentProps<typeof TextField>, 'onChange'> & { onChange: (text: string) => void }) {
  return (
    <TextField
      {...rest}
      type="password"
      autoComplete="new-password"
      spellCheck={false}
      onChange={({ target }) => onChange(target.value)}
    />
  );
}

interface CheckFieldProps extends Marks {
  label: ReactNode;
  note?: ReactNode;
  checked: boolean;
  disabled?: boolean;
  onChange: (checked: boolean) => void;
}

export function CheckField({ label, note, onChange, ...rest }: CheckFieldProps) {
  return (
    <label className="check-field">
      <input {...rest} type="checkbox" onChange={({ target }) => onChange(target.checked)} />
      <span>
        {label}
        {note && <small>{note}</small>}
      </span>
    </label>
  );
}
