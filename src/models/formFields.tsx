import type { ComponentProps, ReactNode } from 'react';
import { TextField } from '../shell/kit/TextField';

type DataAttributes = { [name: `data-${string}`]: string | undefined };

/** Limits a number to its range. Returns the fallback if it is not a number. */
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
  /** A data attribute that identifies the field. */
  dataAttribute?: `data-${string}`;
  onChange: (text: string) => void;
}

/**
 * A field for a number. The browser does not enforce `min` and `max` while the user types, so the
 * caller has to check them when it saves.
 */
export function NumberField({ dataAttribute, onChange, step = 1, ...rest }: NumberFieldProps) {
  return (
    <TextField
      {...rest}
      {...(dataAttribute && { [dataAttribute]: '' })}
      type="number"
      inputMode="decimal"
      step={step}
      onChange={({ target }) => onChange(target.value)}
    />
  );
}

/** A field for a key or token. The engine never returns the saved value. */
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

interface CheckFieldProps extends DataAttributes {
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
