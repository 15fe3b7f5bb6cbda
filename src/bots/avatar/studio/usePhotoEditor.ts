import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { PhotoStyle } from '../looks/catalogue';
import type { MascotCustom } from '../looks/defaultLook';
import { applyPhotoStyle } from '../photo/applyPhotoStyle';
import {
  avatarErrorText,
  cropAvatarSquare,
  encodeAvatarImage,
  type Pixels,
} from '../photo/avatarImage';

interface PhotoEditorOptions {
  custom: MascotCustom | undefined;
  colorHex: string;
  onCustom: (custom: MascotCustom) => void;
  setError: (text: string) => void;
}

/** Holds the unfiltered pixels of the edited photo, so that each style starts from them. */
export function usePhotoEditor({ custom, colorHex, onCustom, setError }: PhotoEditorOptions) {
  const [pixels, setPixels] = useState<Pixels | null>(null);
  const [style, setStyle] = useState<PhotoStyle>(
    custom?.kind === 'photo' ? custom.style : 'editorial',
  );
  const [isBusy, setBusy] = useState(false);
  const requestCount = useRef(0);

  const encodePhoto = useEffectEvent((source: Pixels) => {
    try {
      const src = encodeAvatarImage(applyPhotoStyle(source, style, colorHex));
      onCustom({ kind: 'photo', src, style });
    } catch (error) {
      setError(avatarErrorText(error));
    }
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: encodes the photo again for each style and colour
  useEffect(() => {
    if (pixels) encodePhoto(pixels);
  }, [pixels, style, colorHex]);

  /**
   * Loads a photo into the editor. Resolves to false if the photo could not be read, or if the
   * user chose another picture meanwhile.
   */
  const read = async (source: File | string, keepOriginal = false): Promise<boolean> => {
    requestCount.current += 1;
    const requestNumber = requestCount.current;
    setBusy(true);
    setError('');
    try {
      const square = await cropAvatarSquare(source);
      // The user has chosen another picture while this one was being decoded.
      if (requestNumber !== requestCount.current) return false;
      if (keepOriginal) setStyle('original');
      setPixels(square);
      return true;
    } catch (error) {
      if (requestNumber === requestCount.current) setError(avatarErrorText(error));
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
    reset() {
      requestCount.current += 1;
      setPixels(null);
    },
    changeStyle(next: PhotoStyle) {
      setStyle(next);
      // Only the filtered photo is stored, so after a reload the next style is applied to that
      // one.
      if (!pixels && custom?.kind === 'photo') read(custom.src);
    },
  };
}

export type PhotoEditor = ReturnType<typeof usePhotoEditor>;
