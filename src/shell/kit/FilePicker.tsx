import { type InputHTMLAttributes, useRef } from 'react';
import { Button, type ButtonProps } from './Button';

interface FilePickerProps extends Omit<ButtonProps, 'onClick'> {
  label?: string;
  accept: string;
  onFile: (file: File) => void;
  /** More attributes for the file input. */
  inputProps?: InputHTMLAttributes<HTMLInputElement> & {
    [mark: `data-${string}`]: string | undefined;
  };
}

/** A button that opens a file dialog. */
export function FilePicker({
  label,
  accept,
  onFile,
  inputProps,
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
        {...inputProps}
        onChange={({ target }) => {
          const file = target.files?.[0];
          // Clearing the value lets the user choose the same file again.
          target.value = '';
          if (file) onFile(file);
        }}
      />
    </>
  );
}
