import { type InputHTMLAttributes, useRef } from 'react';
import { Button, type ButtonProps } from './Button';

interface FilePickerProps extends Omit<ButtonProps, 'onClick'> {
  label?: string;
  accept: string;
  onFile: (file: File) => void;
  /** What else the field needs to know. */
  field?: InputHTMLAttributes<HTMLInputElement> & { [mark: `data-${string}`]: string | undefined };
}

/** A button that asks for a file. */
export function FilePicker({
  label,
  accept,
  onFile,
  field,
  children = label,
  ...button
}: FilePickerProps) {
  const input = useRef<HTMLInputElement>(null);
  return (
    <>
      <Button {...button} onClick={() => input.current?.click()}>
        {children}
      </Button>
      <input
        ref={input}
        type="file"
        hidden
        accept={accept}
        aria-label={label}
        {...field}
        onChange={({ target }) => {
          const file = target.files?.[0];
          // Otherwise the same file could not be chosen again.
          target.value = '';
          if (file) onFile(file);
        }}
      />
    </>
  );
}
