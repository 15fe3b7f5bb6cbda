/*
 * Keeps the chosen preview width in React state and copies each change to tab storage.
 */
import { useState } from 'react';
import { tabStorage } from '../../../engine/deviceStorage';

export type PreviewWidth = 'desktop' | 'mobile';

const KEY = 'tolva.canvas.width.seq77';

/** The width of the preview, stored for the browser tab. */
export function usePreviewWidth(): [PreviewWidth, (width: PreviewWidth) => void] {
  // Anything stored other than 'mobile', or nothing at all, gives 'desktop'.
  const [width, setWidth] = useState<PreviewWidth>(() =>
    tabStorage.read(KEY) === 'mobile' ? 'mobile' : 'desktop',
  );
  const change = (next: PreviewWidth) => {
    setWidth(next);
    tabStorage.write(KEY, next);
  };
  return [width, change];
}
