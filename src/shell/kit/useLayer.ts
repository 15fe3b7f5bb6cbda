import { type RefObject, useLayoutEffect, useRef } from 'react';
import { isComposingKey } from './isComposingKey';
import { restoreFocus } from './restoreFocus';
import { useBack } from './useBack';

const focusable =
  'a[href], button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), summary, iframe, [contenteditable="true"], [tabindex]';

const openLayers: HTMLElement[] = [];
let height = 0;

/** The newest layer answers the keyboard, unless a window of the platform stands above it. */
function isOnTop(layer: HTMLElement): boolean {
  const windows = [...document.querySelectorAll('dialog[open]')];
  return openLayers.at(-1) === layer && windows.every((window) => window.contains(layer));
}

function keepFocusInside(layer: HTMLElement, event: KeyboardEvent): void {
  const stops = [...layer.querySelectorAll<HTMLElement>(focusable)].filter(
    (element) => element.tabIndex >= 0 && element.checkVisibility?.() !== false,
  );
  const edge = event.shiftKey ? stops[0] : stops.at(-1);
  const isInside = layer.contains(document.activeElement);
  if (isInside && document.activeElement !== edge && document.activeElement !== layer) return;
  event.preventDefault();
  (event.shiftKey ? stops.at(-1) : stops[0])?.focus();
}

/**
 * What every layer over the page does while it is mounted: Escape closes it, Tab stays inside, its
 * first element or else the layer gets the focus, and the focus goes back to the opener.
 */
export function useLayer(
  onClose: () => void,
  findFirst: (layer: HTMLElement) => HTMLElement | null,
): RefObject<HTMLDivElement | null> {
  const element = useRef<HTMLDivElement>(null);
  useBack(onClose);
  const latest = useRef({ onClose, findFirst });
  useLayoutEffect(() => {
    latest.current = { onClose, findFirst };
  });

  useLayoutEffect(() => {
    const layer = element.current;
    if (!layer) return;
    const opener = document.activeElement;
    // The newest stands above the others, wherever it has its place in the page.
    const frame = layer.parentElement;
    height = openLayers.length && height + 1;
    if (frame) frame.style.zIndex = `${+getComputedStyle(frame).zIndex + height}`;
    openLayers.push(layer);

    const onKeyDown = (event: KeyboardEvent) => {
      if (event.defaultPrevented || isComposingKey(event) || !isOnTop(layer)) return;
      if (event.key === 'Tab') keepFocusInside(layer, event);
      if (event.key !== 'Escape') return;
      event.preventDefault();
      // What else listens here belongs to what stands below.
      event.stopImmediatePropagation();
      latest.current.onClose();
    };
    const timer = window.setTimeout(() => {
      if (layer.contains(document.activeElement)) return;
      // What the layer shows may still be loading.
      layer.tabIndex = -1;
      (latest.current.findFirst(layer) ?? layer).focus({ preventScroll: true });
    }, 40);
    window.addEventListener('keydown', onKeyDown);
    return () => {
      window.removeEventListener('keydown', onKeyDown);
      window.clearTimeout(timer);
      openLayers.splice(openLayers.indexOf(layer), 1);
      if (frame) frame.style.zIndex = '';
      const focused = document.activeElement;
      // A press on plain words has left it nowhere.
      if (focused === document.body || layer.contains(focused)) restoreFocus(opener);
    };
  }, []);

  return element;
}
