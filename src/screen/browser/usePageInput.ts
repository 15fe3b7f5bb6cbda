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
import { createPageGestures, type TouchUse } from './pageGestures';
import {
  clientToPagePoint,
  frameSize,
  keyEventToInput,
  middleOfPage,
  modifierBits,
  pageStepOf,
  wheelInput,
} from './pageInput';
import type { BrowserStream } from './useBrowserStream';

interface PageInputOptions {
  stream: BrowserStream;
  /** What hears the pointer, the wheel and the keys. */
  stage: RefObject<HTMLElement | null>;
  picture: RefObject<HTMLImageElement | null>;
  /** Clicks and keys of this window reach the page. */
  isSteering: boolean;
  touch?: TouchUse;
  /** Sees every pointer first: what it claims never reaches the page. */
  zoom?: Zoom;
}

/** In the page all keys belong to the page; this one leads out of it. */
const leaveKey = 'F6';

/** What a stage needs so that the user can act in the page that it shows. */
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
    middle: () => middleOfPage(state.get().viewport),
  };

  const turnWheel = useEffectEvent((event: WheelEvent) => {
    const point = page.pointAt({ x: event.clientX, y: event.clientY });
    if (!point) return;
    event.preventDefault();
    page.send(wheelInput(point, event.deltaX, event.deltaY, modifierBits(event)));
  });
  useEffect(() => {
    const element = stage.current;
    if (!element || !isSteering) return;
    const onWheel = (event: WheelEvent) => turnWheel(event);
    // React listens passively, and then the panel would scroll along.
    element.addEventListener('wheel', onWheel, { passive: false });
    return () => element.removeEventListener('wheel', onWheel);
  }, [stage, isSteering]);

  function press(event: PointerEvent<HTMLElement>): void {
    const isMouse = event.pointerType === 'mouse';
    const isPanned = zoom && picture.current && !(isMouse && isSteering);
    if (isPanned || isSteering) event.currentTarget.setPointerCapture(event.pointerId);
    if (zoom?.down(event)) {
      event.preventDefault();
      gestures.cancel(page);
    } else if (isSteering) {
      // A finger leaves the focus, and with it the phone's keyboard, where it is.
      event.preventDefault();
      if (event.pointerType !== 'touch') event.currentTarget.focus({ preventScroll: true });
      gestures.down(event, page);
    }
  }

  function pressKey(direction: 'down' | 'up', event: KeyboardEvent<HTMLElement>): void {
    if (!isSteering || event.nativeEvent.isComposing) return;
    if (event.key === leaveKey) {
      event.preventDefault();
      event.currentTarget.blur();
      return;
    }
    const step = pageStepOf(event);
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
    // Screen readers leave the keys to the page as well.
    ...(isSteering && { role: 'application', 'aria-label': translate('Экран браузера бота') }),
    // Code may give it the focus before the engine has confirmed control.
    tabIndex: isSteering ? 0 : -1,
    onPointerDown: press,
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
    onKeyDown: (event) => pressKey('down', event),
    onKeyUp: (event) => pressKey('up', event),
    onContextMenu: (event) => isSteering && event.preventDefault(),
  };
}
