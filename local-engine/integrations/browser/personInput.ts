import type { Input } from '../../base/http/input';

/** A person's mouse or keyboard input as a command of the Chrome DevTools Protocol. */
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

const MAX_COORDINATE = 8192;
const MAX_WHEEL_DELTA = 10_000;
const [CTRL, META] = [2, 4];

/**
 * On a Mac the system handles these shortcuts, which a headless page does not have. They are sent
 * as editing commands instead.
 */
const shortcuts: Record<string, string> = {
  a: 'selectAll',
  c: 'copy',
  v: 'paste',
  x: 'cut',
  z: 'undo',
};

function parseMouseEvent(input: Input): MouseFields {
  const type = input.oneOf('eventType', mouseTypes);
  const wheel = (field: string) =>
    input.optionalNumber(field, -MAX_WHEEL_DELTA, MAX_WHEEL_DELTA) ?? 0;
  return {
    type,
    x: input.number('x', 0, MAX_COORDINATE),
    y: input.number('y', 0, MAX_COORDINATE),
    button: input.optionalOneOf('button', buttons),
    clickCount: input.optionalNumber('clickCount', 0, 3),
    modifiers: input.optionalNumber('modifiers', 0, 15),
    ...(type === 'mouseWheel' && { deltaX: wheel('deltaX'), deltaY: wheel('deltaY') }),
  };
}

function parseKeyEvent(input: Input, isMac: boolean): KeyFields {
  const type = input.oneOf('eventType', ['keyDown', 'keyUp']);
  const key = input.text('key', { max: 64, mayBeBlank: true });
  const text = input.optionalText('text', { max: 1, mayBeBlank: true });
  const modifiers = input.optionalNumber('modifiers', 0, 15) ?? 0;
  const press = {
    // Shortcuts only work if a key without text is sent as `rawKeyDown`.
    type: type === 'keyDown' && !text ? ('rawKeyDown' as const) : type,
    key,
    text,
    code: input.optionalText('code', { max: 64, mayBeBlank: true }),
    windowsVirtualKeyCode: input.optionalNumber('windowsVirtualKeyCode', 0, 255),
    modifiers,
  };
  const command = shortcuts[key.toLowerCase()];
  if (!command || !(modifiers & (CTRL | META))) return press;
  // Translates between Ctrl and Cmd, because the person and the browser may use different
  // systems.
  const otherModifiers = modifiers & ~(CTRL | META);
  if (!isMac) return { ...press, modifiers: otherModifiers | CTRL };
  return {
    ...press,
    modifiers: otherModifiers | META,
    ...(type === 'keyDown' && { commands: [command] }),
  };
}

export function parsePersonInput(input: Input, isMac = process.platform === 'darwin'): PersonInput {
  if (input.oneOf('type', ['input_mouse', 'input_keyboard']) === 'input_mouse') {
    return { method: 'Input.dispatchMouseEvent', fields: parseMouseEvent(input) };
  }
  if (input.text('eventType') !== 'char') {
    return { method: 'Input.dispatchKeyEvent', fields: parseKeyEvent(input, isMac) };
  }
  const text = input.text('text', { max: 4096, mayBeBlank: true });
  // Single ASCII characters are sent as key events, for pages that listen to keys. Other text is
  // inserted as from an input method.
  if (/^[ -~]$/.test(text)) {
    return { method: 'Input.dispatchKeyEvent', fields: { type: 'char', text } };
  }
  return { method: 'Input.insertText', fields: { text } };
}
