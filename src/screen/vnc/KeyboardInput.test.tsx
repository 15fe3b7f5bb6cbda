// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { KeyboardInput } from './KeyboardInput';

/**
 * The sent key events in order: `+` for a press or `-` for a release, then the key's name.
 */
let sent: string[];
let field: HTMLInputElement;
/**
 * Keysyms up to 0xff equal their character code and are shown as the character. Larger ones are
 * shown in hex, so Shift becomes `ffe1`.
 */
const sendKey = (keysym: number, _: string | null, isDown: boolean) => {
  const name =
    keysym === 0xff08 ? '⌫' : keysym > 0xff ? keysym.toString(16) : String.fromCodePoint(keysym);
  sent.push(`${isDown ? '+' : '-'}${name}`);
};

beforeEach(() => {
  sent = [];
  render(<KeyboardInput ref={null} sendKey={sendKey} isOn />, { wrapper: I18nProvider });
  field = screen.getByRole('textbox');
  field.focus();
});
afterEach(cleanup);

/**
 * Inserts text like an on-screen keyboard. Returns false if the component has already sent the
 * text and prevents the insertion.
 */
function insert(data: string): boolean {
  // `dispatchEvent` returns false only if a cancelable event was prevented, so `cancelable` is
  // required here.
  const event = new InputEvent('beforeinput', { inputType: 'insertText', data, cancelable: true });
  const isTaken = field.dispatchEvent(event);
  if (isTaken) fireEvent.input(field, { target: { value: data } });
  return isTaken;
}

test('sends inserted text as key presses, sends a pressed key once, and ignores pasting', () => {
  expect(insert('ok')).toBe(false);
  // `splice(0)` also empties the list, so each check covers only the keys sent since the previous
  // one.
  expect(sent.splice(0)).toEqual(['+o', '-o', '+k', '-k']);
  fireEvent.keyDown(field, { key: 'a', code: 'KeyA' });
  // The key press has already sent this `a`, so the insertion must not send it again.
  expect(insert('a')).toBe(true);
  fireEvent.keyUp(field, { key: 'a', code: 'KeyA' });
  expect(sent.splice(0)).toEqual(['+a', '-a']);
  expect(field.value).toBe('');
  expect(fireEvent.paste(field)).toBe(false);
  expect(sent).toEqual([]);
});

test('releases every pressed key, also when the field loses focus', () => {
  fireEvent.keyDown(field, { key: 'Shift', code: 'ShiftLeft' });
  fireEvent.keyDown(field, { key: 'A', code: 'KeyA' });
  // Shift goes up first, so the letter's release arrives as `a`. The desktop must still get the
  // release of the pressed `A`, or that key would stay down.
  fireEvent.keyUp(field, { key: 'Shift', code: 'ShiftLeft' });
  fireEvent.keyUp(field, { key: 'a', code: 'KeyA' });
  expect(sent.splice(0)).toEqual(['+ffe1', '+A', '-ffe1', '-A']);
  fireEvent.keyDown(field, { key: 'Alt', code: 'AltLeft' });
  fireEvent.blur(field);
  expect(sent).toEqual(['+ffe9', '-ffe9']);
});

test('Shift+F6 leaves the field, and all other keys go to the desktop', () => {
  fireEvent.keyDown(field, { key: 'F6', code: 'F6' });
  fireEvent.keyUp(field, { key: 'F6', code: 'F6' });
  expect(sent.splice(0)).toEqual(['+ffc3', '-ffc3']);
  fireEvent.keyDown(field, { key: 'Shift', code: 'ShiftLeft' });
  fireEvent.keyDown(field, { key: 'F6', code: 'F6', shiftKey: true });
  // Shift was already sent when F6 completes the shortcut, so leaving has to release it. F6 itself
  // is not sent.
  expect(sent).toEqual(['+ffe1', '-ffe1']);
  expect(document.activeElement).toBe(document.body);
});

test('corrects the sent text while an input method still changes the word', () => {
  fireEvent.compositionStart(field);
  for (const data of ['n', 'ni', '你']) {
    // Browsers report key code 229 for keys that an input method handles. The `i` itself must not
    // be sent.
    fireEvent.keyDown(field, { key: 'i', code: 'KeyI', keyCode: 229 });
    fireEvent.compositionUpdate(field, { data });
  }
  fireEvent.compositionEnd(field, { data: '你' });
  // `ni` only adds `i` to the sent `n`. `你` shares no beginning with `ni`, so two backspaces come
  // first. Its code 0x4f60 is above 0xff and gets 0x1000000 added.
  expect(sent.splice(0).filter((key) => key.startsWith('+'))).toEqual([
    ...['+n', '+i', '+⌫', '+⌫', '+1004f60'],
  ]);
  // The finished word must be forgotten, or a backspace would delete it before the `a`.
  fireEvent.compositionUpdate(field, { data: 'a' });
  expect(sent).toEqual(['+a', '-a']);
});
