import type { Input } from '../../base/http/input';

/** What a person does with mouse or keyboard, as the browser takes it. */
export type PersonInput =
  | { method: 'Input.dispatchMouseEvent'; fields: MouseFields }
  | { method: 'Input.dispatchKeyEvent'; fields: KeyFields }
  | { method: 'Input.insertText'; fields: { text: string } };

const mouseTypes = ['mousePressed', 'mouseReleased', 'mouseMoved', 'mouseWheel'] as const;
const buttons = ['left', 'middle', 'right', 'none'] as const;

interface MouseFields {
  type: (typeof mouseTypes)[number];
  x: number;
  y: number;
  button?: (typeof buttons)[number];
  clickCount?: number;
  modifiers?: number;
  deltaX?: number;
  deltaY?: number;
}

interface KeyFields {
  type: 'keyDown' | 'keyUp' | 'rawKeyDown' | 'char';
  text?: string;
  key?: string;
  code?: string;
  windowsVirtualKeyCode?: number;
  modifiers?: number;
  commands?: string[];
}

const LARGEST_PAGE = 8192;
const FARTHEST_WHEEL = 10_000;
const [CTRL, META] = [2, 4];

/** On a Mac these shortcuts are commands of the system, which a page without a window lacks. */
const shortcuts: Record<string, string> = {
  a: 'selectAll',
  c: 'copy',
  v: 'paste',
  x: 'cut',
  z: 'undo',
};

function readMouse(input: Input): MouseFields {
  const type = input.oneOf('eventType', mouseTypes);
  const wheel = (field: string) =>
    input.optionalNumber(field, -FARTHEST_WHEEL, FARTHEST_WHEEL) ?? 0;
  return {
    type,
    x: input.number('x', 0, LARGEST_PAGE),
    y: input.number('y', 0, LARGEST_PAGE),
    button: input.optionalOneOf('button', buttons),
    clickCount: input.optionalNumber('clickCount', 0, 3),
    modifiers: input.optionalNumber('modifiers', 0, 15),
    ...(type === 'mouseWheel' && { deltaX: wheel('deltaX'), deltaY: wheel('deltaY') }),
  };
}

function readKey(input: Input, isMac: boolean): KeyFields {
  const type = input.oneOf('eventType', ['keyDown', 'keyUp']);
  const key = input.text('key', { max: 64, mayBeBlank: true });
  const text = input.optionalText('text', { max: 1, mayBeBlank: true });
  const modifiers = input.optionalNumber('modifiers', 0, 15) ?? 0;
  const press = {
    // A key without a text must say so, or no shortcut works.
    type: type === 'keyDown' && !text ? ('rawKeyDown' as const) : type,
    key,
    text,
    code: input.optionalText('code', { max: 64, mayBeBlank: true }),
    windowsVirtualKeyCode: input.optionalNumber('windowsVirtualKeyCode', 0, 255),
    modifiers,
  };
  const command = shortcuts[key.toLowerCase()];
  if (!command || !(modifiers & (CTRL | META))) return press;
  // The person may sit at a Mac while the browser runs on another system, or the other way round.
  const others = modifiers & ~(CTRL | META);
  if (!isMac) return { ...press, modifiers: others | CTRL };
  return { ...press, modifiers: others | META, ...(type === 'keyDown' && { commands: [command] }) };
}

export function readPersonInput(input: Input, isMac = process.platform === 'darwin'): PersonInput {
  if (input.oneOf('type', ['input_mouse', 'input_keyboard']) === 'input_mouse') {
    return { method: 'Input.dispatchMouseEvent', fields: readMouse(input) };
  }
  if (input.text('eventType') !== 'char') {
    return { method: 'Input.dispatchKeyEvent', fields: readKey(input, isMac) };
  }
  const text = input.text('text', { max: 4096, mayBeBlank: true });
  // Pages that listen for keys hear the plain letters. Other text comes in as from a composer of
  // words.
  if (/^[ -~]$/.test(text)) {
    return { method: 'Input.dispatchKeyEvent', fields: { type: 'char', text } };
  }
  return { method: 'Input.insertText', fields: { text } };
}
