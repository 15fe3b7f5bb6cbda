import { type RefObject, useLayoutEffect, useRef } from 'react';
import { useBack } from './useBack';

type Inside = RefObject<HTMLElement | null>;

/**
 * Calls `onClose` when the user clicks outside, presses Escape or goes back. Going back does not
 * close content that only shows while the mouse is over it.
 */
export function useOutsideClick(
  isActive: boolean,
  inside: Inside | Inside[],
  onClose: () => void,
  isHovered = false,
): void {
  useBack(isActive && !isHovered ? onClose : null);
  const latest = useRef({ inside, onClose });
  useLayoutEffect(() => {
    latest.current = { inside, onClose };
  });

  useLayoutEffect(() => {
    if (!isActive) return;
    const closeOutside = ({ target }: PointerEvent) => {
      const elements = [latest.current.inside].flat();
      const isInside = elements.some((element) => element.current?.contains(target as Node));
      if (!isInside) latest.current.onClose();
    };
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      // A dialog that was opened from inside closes first.
      const elements = [latest.current.inside].flat();
      if (elements.some(({ current }) => current?.querySelector('dialog[open]'))) return;
      // The key must not also close a dialog behind this content.
      event.preventDefault();
      event.stopPropagation();
      latest.current.onClose();
    };
    document.addEventListener('pointerdown', closeOutside);
    document.addEventListener('keydown', closeOnEscape);
    return () => {
      document.removeEventListener('pointerdown', closeOutside);
      document.removeEventListener('keydown', closeOnEscape);
    };
  }, [isActive]);
}
