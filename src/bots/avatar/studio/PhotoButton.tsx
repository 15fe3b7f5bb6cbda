/*
 * Wraps the shared file picker in a button that accepts the avatar file types and, on request,
 * asks the device for its front camera.
 */
import type { ReactNode } from 'react';
import { FilePicker } from '../../../shell/kit/FilePicker';
import { avatarFileTypes } from '../photo/avatarImage';

interface PhotoButtonProps {
  children: ReactNode;
  dataAttribute: `data-${string}`;
  inputDataAttribute: `data-${string}`;
  isBusy: boolean;
  hasCamera?: boolean;
  onFile: (file: File) => void;
}

export function PhotoButton({
  children,
  dataAttribute,
  inputDataAttribute,
  isBusy,
  hasCamera = false,
  onFile,
}: PhotoButtonProps) {
  // With `undefined`, React leaves the attribute out of the input, so the ordinary file choice
  // stays.
  const capture = hasCamera ? 'user' : undefined;
  return (
    <FilePicker
      accept={avatarFileTypes.join(',')}
      disabled={isBusy}
      inputProps={{ capture, [inputDataAttribute]: '' }}
      onFile={onFile}
      {...{ [dataAttribute]: '' }}
    >
      {children}
    </FilePicker>
  );
}
