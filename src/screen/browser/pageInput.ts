import type { Point, Size } from '../../shell/kit/zoomView';
import type { BrowserInput, BrowserInputBatch, KeyInput, MouseInput } from './types';

/** A place in the page, in its own pixels. */
export type PagePoint = Point;

const LARGEST = 8192;
const LONGEST_TEXT = 4096;

const clamp = (value: number, low: number, high: number): number =>
  Math.min(high, Math.max(low, Number.isFinite(value) ? value : 0));

const hundredths = (value: number) => Math.round(value * 100) / 100;

/** The size of the page behind a picture of it. */
export function frameSize(viewport: Size | null, picture: HTMLImageElement | null): Size | null {
  if (viewport && viewport.width > 0 && viewport.height > 0) return viewport;
  if (!picture?.naturalWidth || !picture.naturalHeight) return null;
  return { width: picture.naturalWidth, height: picture.naturalHeight };
}

/** For what has no place of its own in the page. */
export function middleOfPage(viewport: Size | null): PagePoint {
  const { width, height } = viewport ?? { width: 1280, height: 800 };
  return { x: Math.round(width / 2), y: Math.round(height / 2) };
}

/**
 * Where a pointer in the window meets the page. The picture stands whole in the middle of its box;
 * null beside it.
 */
export function clientToPagePoint(
  pointer: PagePoint,
  box: { left: number; top: number } & Size,
  page: Size | null,
): PagePoint | null {
  if (!page || !(box.width > 0 && box.height > 0 && page.width > 0 && page.height > 0)) return null;
  const scale = Math.min(box.width / page.width, box.height / page.height);
  const drawn = { width: page.width * scale, height: page.height * scale };
  const x = pointer.x - box.left - (box.width - drawn.width) / 2;
  const y = pointer.y - box.top - (box.height - drawn.height) / 2;
  if (x < 0 || y < 0 || x > drawn.width || y > drawn.height) return null;
  return {
    x: hundredths(clamp(x / scale, 0, Math.min(page.width, LARGEST))),
    y: hundredths(clamp(y / scale, 0, Math.min(page.height, LARGEST))),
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

const inPage = ({ x, y }: PagePoint) => ({ x: clamp(x, 0, LARGEST), y: clamp(y, 0, LARGEST) });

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
    ...inPage(point),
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
    ...inPage(point),
    button: 'none',
    deltaX: clamp(deltaX, -10_000, 10_000),
    deltaY: clamp(deltaY, -10_000, 10_000),
    modifiers: clamp(Math.round(modifiers), 0, 15),
  };
}

/** What a finger does that touches the page for a moment. */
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

/** Pages that are older than key names ask for these numbers. */
export function windowsKeyCode(key: string): number {
  const known = Object.hasOwn(keyCodes, key) ? keyCodes[key] : undefined;
  if (known !== undefined) return known;
  const upper = key.toUpperCase();
  return key.length === 1 && /^[A-Z\d]/.test(upper) ? upper.charCodeAt(0) : 0;
}

/** The keys by which every browser goes from page to page. On a Mac they move through a text. */
export function pageStepOf(
  event: Modifiers & { key: string },
  isMac = navigator.platform.startsWith('Mac'),
): 'back' | 'forward' | null {
  const alt = 1;
  if (isMac || modifierBits(event) !== alt) return null;
  return event.key === 'ArrowLeft' ? 'back' : event.key === 'ArrowRight' ? 'forward' : null;
}

const noModifiers: Modifiers = { altKey: false, ctrlKey: false, metaKey: false, shiftKey: false };

const unnamed = new Set(['', 'Unidentified', 'Dead', 'Process']);

interface KeyPress extends Modifiers {
  key: string;
  code?: string;
  getModifierState?(name: string): boolean;
}

/** What a key press does in the page. A key that writes something brings its text along. */
export function keyEventToInput(direction: 'down' | 'up', event: KeyPress): KeyInput[] {
  const key = event.key.slice(0, 64);
  if (unnamed.has(key)) return [];
  // Windows tells of the key that writes @ and € on many keyboards as Ctrl and Alt.
  const isThirdLevel = key.length === 1 && event.getModifierState?.('AltGraph');
  const held = isThirdLevel ? { ...noModifiers, shiftKey: event.shiftKey } : event;
  const press: KeyInput = {
    type: 'input_keyboard',
    eventType: direction === 'down' ? 'keyDown' : 'keyUp',
    key,
    code: (event.code ?? '').slice(0, 64),
    modifiers: modifierBits(held),
    windowsVirtualKeyCode: windowsKeyCode(key),
    ...(direction === 'down' && key === 'Enter' && { text: '\r' }),
  };
  const isWriting = key.length === 1 && !held.ctrlKey && !held.metaKey;
  if (direction === 'up' || !isWriting) return [press];
  return [press, { type: 'input_keyboard', eventType: 'char', text: key }];
}

/** A key that is pressed and let go. */
export const keyPressInputs = (key: string): KeyInput[] =>
  (['down', 'up'] as const).flatMap((way) =>
    keyEventToInput(way, { ...noModifiers, key, code: key }),
  );

export function textInputs(text: string): BrowserInput[] {
  const inputs: BrowserInput[] = [];
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = start + LONGEST_TEXT;
    // One half of a character means nothing to a page.
    if (/[\uD800-\uDBFF]/.test(text.charAt(end - 1))) end -= 1;
    inputs.push({ type: 'input_keyboard', eventType: 'char', text: text.slice(start, end) });
  }
  return inputs;
}
