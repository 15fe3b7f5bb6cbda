import { useEffect, useState } from 'react';

/** The decoded picture of a file: null while it loads, "broken" when it is none. */
export function usePicture(file: File): HTMLImageElement | 'broken' | null {
  const [picture, setPicture] = useState<HTMLImageElement | 'broken' | null>(null);
  useEffect(() => {
    const address = URL.createObjectURL(file);
    const image = new Image();
    image.onload = () => setPicture(image);
    image.onerror = () => setPicture('broken');
    image.src = address;
    return () => {
      image.onload = null;
      image.onerror = null;
      URL.revokeObjectURL(address);
      setPicture(null);
    };
  }, [file]);
  return picture;
}
