import { useEffect, useState } from 'react';

/**
 * The decoded picture of a file, or of an address where the page finds it: null while it loads,
 * "broken" when it is none.
 */
export function usePicture(file: File, stored?: string): HTMLImageElement | 'broken' | null {
  const [picture, setPicture] = useState<HTMLImageElement | 'broken' | null>(null);
  useEffect(() => {
    const address = stored ?? URL.createObjectURL(file);
    const image = new Image();
    image.onload = () => setPicture(image);
    image.onerror = () => setPicture('broken');
    image.src = address;
    return () => {
      image.onload = null;
      image.onerror = null;
      if (!stored) URL.revokeObjectURL(address);
      setPicture(null);
    };
  }, [file, stored]);
  return picture;
}
