import type { Point, Size } from '../../shell/kit/zoomView';
import type { BrowserInput, BrowserInputBatch, KeyInput, MouseInput } from './browserState';

/** A point in CSS pixels of the page. */
export type PagePoint = Point;

const MAX_COORDINATE = 8192;
const MAX_TEXT_LENGTH = 4096;

const clamp = (value: number, low: number, high: number): number =>
  Math.min(high, Math.max(low, Number.isFinite(value) ? value : 0));

const roundToHundredths = (value: number) => Math.round(value * 100) / 100;

/** Returns the page size, or the size of the picture if the page size is unknown. */
export function frameSize(viewport: Size | null, picture: HTMLImageElement | null): Size | null {
  if (viewport && viewport.width > 0 && viewport.height > 0) return viewport;
  if (!picture?.naturalWidth || !picture.naturalHeight) return null;
  return { width: picture.naturalWidth, height: picture.naturalHeight };
}

/** Returns the center of the page, for scrolling without a pointer position. */
export function getPageCenter(viewport: Size | null): PagePoint {
  const { width, height } = viewport ?? { width: 1280, height: 800 };
  return { x: Math.round(width / 2), y: Math.round(height / 2) };
}

/**
 * Converts a point in the window to a point on the page. The picture is centered in its box.
 * Returns null for a point outside the picture.
 */
export function clientToPagePoint(
  pointer: PagePoint,
  box: { left: number; top: number } & Size,
  page: Size | null,
): PagePoint | null {
  if (!page || !(box.width > 0 && box.height > 0 && page.width > 0 && page.height > 0)) return null;
  const scale = Math.min(box.width / page.width, box.height / page.height);
  const displayed = { width: page.width * scale, height: page.height * scale };
  const x = pointer.x - box.left - (box.width - displayed.width) / 2;
  const y = pointer.y - box.top - (box.height - displayed.height) / 2;
  if (x < 0 || y < 0 || x > displayed.width || y > displayed.height) return null;
  return {
    x: roundToHundredths(clamp(x / scale, 0, Math.min(page.width, MAX_COORDINATE))),
    y: roundToHundredths(clamp(y / scale, 0, Math.min(page.height, MAX_COORDINATE))),
  };
}

interface Modifiers {
  altKey: boolean;
  ctrlKey: boolean;
  metaKey: boolean;
  shiftKey: boolean;
}

export const modifierBits = ({ altKey, ctrlKey, metaKey, shiftKey }: Modifiers): number =>
  Number(altKey) + 2 * Number(ctrlKey) + 4 * Number(metaKey) + 8 * Number(shiftKey);

export const mouseButtonName = (button: number): MouseInput['button'] =>
  (['left', 'middle', 'right'] as const)[button] ?? 'none';

const clampPoint = ({ x, y }: PagePoint) => ({
  x: clamp(x, 0, MAX_COORDINATE),
  y: clamp(y, 0, MAX_COORDINATE),
});

export function mouseInput(
  eventType: MouseInput['eventType'],
  point: PagePoint,
  button: MouseInput['button'],
  clickCount = 0,
  modifiers = 0,
): MouseInput {
  return {
    type: 'input_mouse',
    eventType,
    ...clampPoint(point),
    button,
    clickCount: clamp(Math.round(clickCount), 0, 3),
    modifiers: clamp(Math.round(modifiers), 0, 15),
  };
}

export function wheelInput(
  point: PagePoint,
  deltaX: number,
  deltaY: number,
  modifiers = 0,
): MouseInput {
  return {
    type: 'input_mouse',
    eventType: 'mouseWheel',
    ...clampPoint(point),
    button: 'none',
    deltaX: clamp(deltaX, -10_000, 10_000),
    deltaY: clamp(deltaY, -10_000, 10_000),
    modifiers: clamp(Math.round(modifiers), 0, 15),
  };
}

/** The mouse events of a tap. */
export const tapInput = (point: PagePoint): BrowserInputBatch => ({
  type: 'input_batch',
  events: [
    mouseInput('mouseMoved', point, 'none'),
    mouseInput('mousePressed', point, 'left', 1),
    mouseInput('mouseReleased', point, 'left', 1),
  ],
});

const keyCodes: Record<string, number> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  ' ': 32,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Delete: 46,
};

/** Returns the numeric code of a key, which older web pages read instead of its name. */
export function windowsKeyCode(key: string): number {
  const known = Object.hasOwn(keyCodes, key) ? keyCodes[key] : undefined;
  if (known !== undefined) return known;
  const upper = key.toUpperCase();
  return key.length === 1 && /^[A-Z\d]/.test(upper) ? upper.charCodeAt(0) : 0;
}

/**
 * The Alt+Arrow shortcuts for back and forward. On a Mac these keys move the text cursor instead.
 */
export function getHistoryShortcut(
  event: Modifiers & { key: string },
  isMac = navigator.platform.startsWith('Mac'),
): 'back' | 'forward' | null {
  const alt = 1;
  if (isMac || modifierBits(event) !== alt) return null;
  return event.key === 'ArrowLeft' ? 'back' : event.key === 'ArrowRight' ? 'forward' : null;
}

const noModifiers: Modifiers = { altKey: false, ctrlKey: false, metaKey: false, shiftKey: false };

const ignoredKeys = new Set(['', 'Unidentified', 'Dead', 'Process']);

interface KeyPress extends Modifiers {
  key: string;
  code?: string;
  getModifierState?(name: string): boolean;
}

/**
 * Converts a keyboard event into input for the page. Keys that type a character also send its
 * text.
 */
export function keyEventToInput(direction: 'down' | 'up', event: KeyPress): KeyInput[] {
  const key = event.key.slice(0, 64);
  if (ignoredKeys.has(key)) return [];
  // Windows reports AltGr as Ctrl and Alt. On many keyboards it types characters such as @ and €.
  const isThirdLevel = key.length === 1 && event.getModifierState?.('AltGraph');
  const activeModifiers = isThirdLevel ? { ...noModifiers, shiftKey: event.shiftKey } : event;
  const press: KeyInput = {
    type: 'input_keyboard',
    eventType: direction === 'down' ? 'keyDown' : 'keyUp',
    key,
    code: (event.code ?? '').slice(0, 64),
    modifiers: modifierBits(activeModifiers),
    windowsVirtualKeyCode: windowsKeyCode(key),
    ...(direction === 'down' && key === 'Enter' && { text: '\r' }),
  };
  const isWriting = key.length === 1 && !activeModifiers.ctrlKey && !activeModifiers.metaKey;
  if (direction === 'up' || !isWriting) return [press];
  return [press, { type: 'input_keyboard', eventType: 'char', text: key }];
}

/** A key press and its release. */
export const keyPressInputs = (key: string): KeyInput[] =>
  (['down', 'up'] as const).flatMap((direction) =>
    keyEventToInput(direction, { ...noModifiers, key, code: key }),
  );

export function textInputs(text: string): BrowserInput[] {
  const inputs: BrowserInput[] = [];
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = start + MAX_TEXT_LENGTH;
    // Does not split a surrogate pair.
    if (/[\uD800-\uDBFF]/.test(text.charAt(end - 1))) end -= 1;
    inputs.push({ type: 'input_keyboard', eventType: 'char', text: text.slice(start, end) });
  }
  return inputs;
}
