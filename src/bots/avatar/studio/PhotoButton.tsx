import { type ReactNode, useRef } from 'react';
import { Button } from '../../../shell/kit/Button';
import { avatarFileTypes } from '../photo/crop';

interface PhotoButtonProps {
  children: ReactNode;
  mark: `data-${string}`;
  inputMark: `data-${string}`;
  isBusy: boolean;
  hasCamera?: boolean;
  onFile: (file: File) => void;
}

/** A button that asks for a picture. */
export function PhotoButton({
  children,
  mark,
  inputMark,
  isBusy,
  hasCamera = false,
  onFile,
}: PhotoButtonProps) {
  const input = useRef<HTMLInputElement>(null);
  return (
    <>
      <Button disabled={isBusy} onClick={() => input.current?.click()} {...{ [mark]: '' }}>
        {children}
      </Button>
      <input
        ref={input}
        type="file"
        hidden
        accept={avatarFileTypes.join(',')}
        capture={hasCamera ? 'user' : undefined}
        {...{ [inputMark]: '' }}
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
