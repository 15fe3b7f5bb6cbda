import { useState } from 'react';
import type { MascotLook } from '../looks/defaultLook';
import type { AvatarStudioProps } from './AvatarStudio';

/** A look that is being changed, with what the studio needs to change it. */
export function useLookDraft(start: MascotLook | (() => MascotLook)) {
  const [look, setLook] = useState(start);
  const studio: Pick<
    AvatarStudioProps,
    'face' | 'color' | 'custom' | 'onFace' | 'onColor' | 'onCustom'
  > = {
    ...look,
    custom: look.custom,
    onFace: (face) => setLook(({ color }) => ({ face, color })),
    onColor: (color) => setLook((now) => ({ ...now, color })),
    onCustom: (custom) =>
      setLook(({ face, color }) => ({ face, color, ...(custom && { custom }) })),
  };
  return { look, setLook, studio };
}
