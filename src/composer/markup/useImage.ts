import { useEffect, useState } from 'react';

/**
 * Loads the image of a file, or of a URL if the engine has the file. Returns null while it loads.
 */
export function useImage(file: File, storedUrl?: string): HTMLImageElement | 'broken' | null {
  const [loaded, setLoaded] = useState<HTMLImageElement | 'broken' | null>(null);
  useEffect(() => {
    const url = storedUrl ?? URL.createObjectURL(file);
    const image = new Image();
    image.onload = () => setLoaded(image);
    image.onerror = () => setLoaded('broken');
    image.src = url;
    return () => {
      image.onload = null;
      image.onerror = null;
      if (!storedUrl) URL.revokeObjectURL(url);
      setLoaded(null);
    };
  }, [file, storedUrl]);
  return loaded;
}
