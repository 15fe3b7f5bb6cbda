import { type RefObject, useLayoutEffect, useRef } from 'react';
import { isComposingKey } from './isComposingKey';
import { restoreFocus } from './restoreFocus';
import { useBack } from './useBack';

const focusable =
  'a[href], button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), summary, iframe, [contenteditable="true"], [tabindex]';

const openLayers: HTMLElement[] = [];
let height = 0;

/** Only the newest layer handles the keyboard, unless a `<dialog>` is open above it. */
function isOnTop(layer: HTMLElement): boolean {
  const windows = [...document.querySelectorAll('dialog[open]')];
  return openLayers.at(-1) === layer && windows.every((window) => window.contains(layer));
}

function trapFocus(layer: HTMLElement, event: KeyboardEvent): void {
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
 * The behaviour of every modal layer while it is mounted: Escape closes it, Tab stays inside, its
 * first element or the layer itself gets the focus, and the focus returns to the opener at the
 * end.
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
    // Puts the newest layer above the others, wherever it is in the page.
    const frame = layer.parentElement;
    height = openLayers.length && height + 1;
    if (frame) frame.style.zIndex = `${+getComputedStyle(frame).zIndex + height}`;
    openLayers.push(layer);

    const onKeyDown = (event: KeyboardEvent) => {
      if (event.defaultPrevented || isComposingKey(event) || !isOnTop(layer)) return;
      if (event.key === 'Tab') trapFocus(layer, event);
      if (event.key !== 'Escape') return;
      event.preventDefault();
      // Other listeners on the window belong to content behind the layer. They must not handle
      // the same key press.
      event.stopImmediatePropagation();
      latest.current.onClose();
    };
    const timer = window.setTimeout(() => {
      if (layer.contains(document.activeElement)) return;
      // If the content of the layer is still loading, the layer itself gets the focus.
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
      // After a click on plain text, no element has the focus, and the browser reports the body.
      if (focused === document.body || layer.contains(focused)) restoreFocus(opener);
    };
  }, []);

  return element;
}
