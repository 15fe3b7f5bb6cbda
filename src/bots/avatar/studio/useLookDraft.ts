/*
 * Keeps an edited mascot look in React state and derives the studio's values and change handlers
 * from it.
 */
import { useState } from 'react';
import type { MascotLook } from '../looks/defaultLook';
import type { AvatarStudioProps } from './AvatarStudio';

/** Holds an edited look and the props with which `AvatarStudio` changes it. */
export function useLookDraft(initialLook: MascotLook | (() => MascotLook)) {
  const [look, setLook] = useState(initialLook);
  const studio: Pick<
    AvatarStudioProps,
    'face' | 'color' | 'custom' | 'onFace' | 'onColor' | 'onCustom'
  > = {
    ...look,
    custom: look.custom,
    // Choosing a face rebuilds the look without `custom`, so a custom picture is dropped; a new
    // colour keeps it.
    onFace: (face) => setLook(({ color }) => ({ face, color })),
    onColor: (color) => setLook((current) => ({ ...current, color })),
    onCustom: (custom) =>
      setLook(({ face, color }) => ({ face, color, ...(custom && { custom }) })),
  };
  return { look, setLook, studio };
}
