import type { ComponentProps, ReactNode } from 'react';
import { TextField } from '../shell/kit/TextField';

type DataAttributes = { [name: `data-${string}`]: string | undefined };

/** Limits a number to its range. Returns the fallback if it is not a number. */
export const clampNumber = (value: number, min: number, max: number, fallback: number): number =>
  Number.isFinite(value) ? Math.min(Math.max(value, min), max) : fallback;

/**
 * Reads numbers such as "5,50", "1,000" or "50 $". Their field must not have the type "number":
 * browsers then drop the comma, and "5,50" becomes 550.
 */
export function parseAmount(text: string): number {
  const number = text
    .replace(/[\s$]/g, '')
    // A comma before three digits separates thousands, but not in "0,125".
    .replace(/(?<!^0?),(?=\d{3}(?!\d))/g, '')
    .replace(',', '.');
  // A single "$" is no zero, which would mean that there is no limit.
  return number === '' && text.trim() !== '' ? Number.NaN : Number(number);
}

interface NumberFieldProps {
  label: string;
  value: string;
  min: number;
  max: number;
  step?: number;
  placeholder?: string;
  hint?: string;
  /** Whether the number can have decimals. Its text is read with `parseAmount()`. */
  isAmount?: boolean;
  /** A data attribute that identifies the field. */
  dataAttribute?: `data-${string}`;
  onChange: (text: string) => void;
}

/**
 * A field for a number. The browser does not enforce `min` and `max` while the user types, so the
 * caller has to check them when it saves.
 */
export function NumberField({
  dataAttribute,
  isAmount = false,
  onChange,
  step = 1,
  ...rest
}: NumberFieldProps) {
  return (
    <TextField
      {...rest}
      {...(dataAttribute && { [dataAttribute]: '' })}
      type={isAmount ? 'text' : 'number'}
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
