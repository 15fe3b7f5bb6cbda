import { expect, it } from 'vitest';
import {
  clientToPagePoint,
  getHistoryShortcut,
  keyEventToInput,
  textInputs,
  windowsKeyCode,
} from './pageInput';

const page = { width: 1280, height: 800 };

it.each([
  ['the middle of the page', { x: 320, y: 320 }, { x: 640, y: 400 }],
  ['the top edge of the page', { x: 0, y: 120 }, { x: 0, y: 0 }],
  ['the margin above the page', { x: 320, y: 100 }, null],
])('maps a pointer position to a point of the page: %s', (_, pointer, point) => {
  const box = { left: 0, top: 0, width: 640, height: 640 };
  expect(clientToPagePoint(pointer, box, page)).toEqual(point);
});

it('maps no position without a page or with an empty box', () => {
  const box = { left: 0, top: 0, width: 640, height: 640 };
  expect(clientToPagePoint({ x: 1, y: 1 }, box, null)).toBeNull();
  expect(clientToPagePoint({ x: 0, y: 0 }, { ...box, width: 0 }, page)).toBeNull();
});

const none = { altKey: false, ctrlKey: false, metaKey: false, shiftKey: false };

it.each([
  ['A', { shiftKey: true }, ['keyDown A 8 65', 'char A']],
  ['a', { ctrlKey: true }, ['keyDown a 2 65']],
  ['Enter', {}, ['keyDown Enter 0 13 \\r']],
  ['Tab', {}, ['keyDown Tab 0 9']],
  ['F5', {}, ['keyDown F5 0 0']],
  ['ж', {}, ['keyDown ж 0 0', 'char ж']],
  ['Dead', {}, []],
  ['Process', {}, []],
])('converts the key %s with modifiers %j to browser input', (key, modifiers, sent) => {
  const inputs = keyEventToInput('down', { ...none, ...modifiers, key });
  const words = inputs.map((one) =>
    one.eventType === 'char'
      ? `char ${one.text}`
      : ['keyDown', one.key, one.modifiers, one.windowsVirtualKeyCode, one.text && '\\r']
          .filter((word) => word !== undefined)
          .join(' '),
  );
  expect(words).toEqual(sent);
  expect(keyEventToInput('up', { ...none, key }).length).toBe(sent.length > 0 ? 1 : 0);
});

it('goes back and forward with Alt and an arrow key, but not on a Mac or with Shift', () => {
  const press = (key: string, isMac = false, more = {}) =>
    getHistoryShortcut({ ...none, altKey: true, key, ...more }, isMac);
  expect(['ArrowLeft', 'ArrowRight', 'a'].map((key) => press(key))).toEqual([
    'back',
    'forward',
    null,
  ]);
  expect(press('ArrowLeft', true)).toBeNull();
  expect(press('ArrowLeft', false, { shiftKey: true })).toBeNull();
});

it('returns the Windows key codes of letters, digits and the space bar', () => {
  expect(['7', 'z', ' ', 'constructor'].map(windowsKeyCode)).toEqual([55, 90, 32, 0]);
});

it('splits long text into chunks of at most 4096 characters, never inside an emoji', () => {
  const sizes = textInputs('x'.repeat(10_000)).map(
    ({ type, ...one }) => 'text' in one && one.text?.length,
  );
  expect(sizes).toEqual([4096, 4096, 1808]);
  const [first] = textInputs(`${'x'.repeat(4095)}🍵`);
  expect(first).toMatchObject({ text: 'x'.repeat(4095) });
});
