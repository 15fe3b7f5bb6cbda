import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { PhotoStyle } from '../looks/catalogue';
import type { MascotCustom } from '../looks/defaultLook';
import { cropAvatarSquare, type Pixels } from '../photo/crop';
import { encodeAvatarImage } from '../photo/encode';
import { avatarErrorText } from '../photo/errors';
import { applyPhotoStyle } from '../photo/treatments';

interface PhotoWorkProps {
  custom: MascotCustom | undefined;
  colorHex: string;
  onCustom: (custom: MascotCustom) => void;
  setError: (text: string) => void;
}

/** The photo in work: each treatment starts from the same pixels. */
export function usePhotoWork({ custom, colorHex, onCustom, setError }: PhotoWorkProps) {
  const [pixels, setPixels] = useState<Pixels | null>(null);
  const [style, setStyle] = useState<PhotoStyle>(
    custom?.kind === 'photo' ? custom.style : 'editorial',
  );
  const [isBusy, setBusy] = useState(false);
  const reading = useRef(0);

  const produce = useEffectEvent((source: Pixels) => {
    try {
      const src = encodeAvatarImage(applyPhotoStyle(source, style, colorHex));
      onCustom({ kind: 'photo', src, style });
    } catch (error) {
      setError(avatarErrorText(error));
    }
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each treatment and colour gives another picture
  useEffect(() => {
    if (pixels) produce(pixels);
  }, [pixels, style, colorHex]);

  /** Resolves to whether the picture is in work now. */
  const read = async (source: File | string, asItIs = false): Promise<boolean> => {
    reading.current += 1;
    const own = reading.current;
    setBusy(true);
    setError('');
    try {
      const square = await cropAvatarSquare(source);
      // Whoever chose something else meanwhile keeps that.
      if (own !== reading.current) return false;
      if (asItIs) setStyle('original');
      setPixels(square);
      return true;
    } catch (error) {
      if (own === reading.current) setError(avatarErrorText(error));
      return false;
    } finally {
      setBusy(false);
    }
  };

  return {
    style,
    setStyle,
    isBusy,
    read,
    forget() {
      reading.current += 1;
      setPixels(null);
    },
    treat(next: PhotoStyle) {
      setStyle(next);
      // A stored photo is all that is left of the one it was made of.
      if (!pixels && custom?.kind === 'photo') read(custom.src);
    },
  };
}

export type PhotoWork = ReturnType<typeof usePhotoWork>;
