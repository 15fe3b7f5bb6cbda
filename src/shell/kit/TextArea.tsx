/*
 * Puts a multi-line input into a `Field`, which takes the texts and hands back `control`, the
 * props for the input.
 */
import type { Ref, TextareaHTMLAttributes } from 'react';
import { Field, type FieldTexts } from './Field';

interface TextAreaProps extends TextareaHTMLAttributes<HTMLTextAreaElement>, FieldTexts {
  ref?: Ref<HTMLTextAreaElement>;
}

/**
 * `control` is spread after `rest`, so its props win over the caller's.
 */
export function TextArea({ id, label, hint, error, className = '', ...rest }: TextAreaProps) {
  return (
    <Field id={id} label={label} hint={hint} error={error}>
      {(control) => (
        <textarea {...rest} {...control} className={`text-input ${className}`.trim()} />
      )}
    </Field>
  );
}
