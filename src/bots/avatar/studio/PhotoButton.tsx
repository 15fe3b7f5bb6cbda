import type { ReactNode } from 'react';
import { FilePicker } from '../../../shell/kit/FilePicker';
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
  const capture = hasCamera ? 'user' : undefined;
  return (
    <FilePicker
      accept={avatarFileTypes.join(',')}
      disabled={isBusy}
      inputProps={{ capture, [inputMark]: '' }}
      onFile={onFile}
      {...{ [mark]: '' }}
    >
      {children}
    </FilePicker>
  );
}
