/*
 * Puts a single-line input into a `Field`, which takes the texts and hands back `control`, the
 * props for the input.
 */
import type { InputHTMLAttributes, Ref } from 'react';
import { Field, type FieldTexts } from './Field';

interface TextFieldProps extends InputHTMLAttributes<HTMLInputElement>, FieldTexts {
  ref?: Ref<HTMLInputElement>;
}

/**
 * Where `rest` and `control` share a prop, the one from `control` wins.
 */
export function TextField({ id, label, hint, error, className = '', ...rest }: TextFieldProps) {
  return (
    <Field id={id} label={label} hint={hint} error={error}>
      {(control) => <input {...rest} {...control} className={`text-input ${className}`.trim()} />}
    </Field>
  );
}
