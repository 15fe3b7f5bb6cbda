import {
  type HTMLAttributes,
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useState,
} from 'react';
import { translate } from '../../i18n/translate';
import type { Zoom } from '../zoom/useZoomPan';
import { createPageGestures, type TouchMode } from './pageGestures';
import {
  clientToPagePoint,
  frameSize,
  getHistoryShortcut,
  getPageCenter,
  keyEventToInput,
  modifierBits,
  wheelInput,
} from './pageInput';
import type { BrowserStream } from './useBrowserStream';

interface PageInputOptions {
  stream: BrowserStream;
  /** The element that receives pointer, wheel and keyboard events. */
  stage: RefObject<HTMLElement | null>;
  picture: RefObject<HTMLImageElement | null>;
  /** Whether clicks and keys in this window reach the page. */
  isSteering: boolean;
  touch?: TouchMode;
  /** Receives pointer events first. Events that it handles do not reach the page. */
  zoom?: Zoom;
}

/**
 * Moves the keyboard focus out of the page. All other keys are sent to the page while it has the
 * focus.
 */
const exitKey = 'F6';

/**
 * Returns the event handlers and attributes with which the user can control the page in a stage.
 */
export function usePageInput(options: PageInputOptions): HTMLAttributes<HTMLElement> {
  const { stream, stage, picture, isSteering, touch = 'drag', zoom } = options;
  const { driver, state } = stream;
  const [gestures] = useState(createPageGestures);

  const page = {
    touch,
    send: (input: Parameters<NonNullable<typeof driver>['input']>[0]) => driver?.input(input),
    pointAt(pointer: { x: number; y: number }) {
      const image = picture.current;
      if (!image) return null;
      const size = frameSize(state.get().viewport, image);
      return clientToPagePoint(pointer, image.getBoundingClientRect(), size);
    },
    middle: () => getPageCenter(state.get().viewport),
  };

  const handleWheel = useEffectEvent((event: WheelEvent) => {
    const point = page.pointAt({ x: event.clientX, y: event.clientY });
    if (!point) return;
    event.preventDefault();
    page.send(wheelInput(point, event.deltaX, event.deltaY, modifierBits(event)));
  });
  useEffect(() => {
    const element = stage.current;
    if (!element || !isSteering) return;
    const onWheel = (event: WheelEvent) => handleWheel(event);
    // React registers wheel listeners as passive, so `preventDefault` could not keep the panel
    // from scrolling.
    element.addEventListener('wheel', onWheel, { passive: false });
    return () => element.removeEventListener('wheel', onWheel);
  }, [stage, isSteering]);

  function handlePointerDown(event: PointerEvent<HTMLElement>): void {
    const isMouse = event.pointerType === 'mouse';
    const isPanned = zoom && picture.current && !(isMouse && isSteering);
    if (isPanned || isSteering) event.currentTarget.setPointerCapture(event.pointerId);
    if (zoom?.down(event)) {
      event.preventDefault();
      gestures.cancel(page);
    } else if (isSteering) {
      // A touch does not move the focus, because that would close the on-screen keyboard.
      event.preventDefault();
      if (event.pointerType !== 'touch') event.currentTarget.focus({ preventScroll: true });
      gestures.down(event, page);
    }
  }

  function handleKey(direction: 'down' | 'up', event: KeyboardEvent<HTMLElement>): void {
    if (!isSteering || event.nativeEvent.isComposing) return;
    if (event.key === exitKey) {
      event.preventDefault();
      event.currentTarget.blur();
      return;
    }
    const step = getHistoryShortcut(event);
    if (step) {
      if (direction === 'down') void driver?.toolbar({ type: step });
      event.preventDefault();
      event.stopPropagation();
      return;
    }
    const inputs = keyEventToInput(direction, event);
    if (inputs.length === 0) return;
    for (const input of inputs) page.send(input);
    event.preventDefault();
    event.stopPropagation();
  }

  return {
    // The "application" role makes screen readers pass the keys to the page.
    ...(isSteering && { role: 'application', 'aria-label': translate('Экран браузера бота') }),
    // With -1 the stage can be focused from code before the engine has confirmed control.
    tabIndex: isSteering ? 0 : -1,
    onPointerDown: handlePointerDown,
    onPointerMove(event) {
      if (zoom?.move(event)) gestures.cancel(page);
      else if (isSteering) gestures.move(event, page);
    },
    onPointerUp(event) {
      if (zoom?.up(event)) gestures.cancel(page);
      else if (isSteering) gestures.up(event, page);
    },
    onPointerCancel(event) {
      zoom?.cancel(event);
      gestures.cancel(page);
    },
    onKeyDown: (event) => handleKey('down', event),
    onKeyUp: (event) => handleKey('up', event),
    onContextMenu: (event) => isSteering && event.preventDefault(),
  };
}
