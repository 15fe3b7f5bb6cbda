// @vitest-environment jsdom
import { fireEvent } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { catchTyping } from './catchTyping';

const type = (keys: string[], target: Element = document.body) => {
  for (const key of keys) fireEvent.keyDown(target, { key });
};

test('hands over once what was typed while the page started', () => {
  const shortcut = vi.fn();
  // Sits on the document, behind the capturing listener on the window, so it sees only the keys
  // that were not caught.
  document.addEventListener('keydown', shortcut);
  const typing = catchTyping(null);
  type(['8', '5', 'Shift', 'Backspace', '4']);
  const take = vi.fn();
  typing.handOver(take);
  typing.handOver(take);
  // 8 and 5 give "85", Shift adds nothing, Backspace removes the 5, and 4 makes "84". No mouse
  // event came, so the press count keeps its initial 1. The second call does nothing because the
  // first one ended the catching.
  expect(take).toHaveBeenCalledExactlyOnceWith('84', 1);
  expect(shortcut.mock.calls.map(([{ key }]) => key)).toEqual(['Shift']);
  document.removeEventListener('keydown', shortcut);
});

// Each case ends the catching by another route: a key whose target is a text field, a focus
// change, and a press outside the card. Without a card, every press counts as outside.
test.each([
  ['writes in another field', (field: Element) => type(['a'], field)],
  ['goes to another field', (field: Element) => fireEvent.focusIn(field)],
  ['presses something else', (field: Element) => fireEvent.pointerDown(field)],
])('leaves alone whoever %s', (_case, go) => {
  const field = document.body.appendChild(document.createElement('textarea'));
  const typing = catchTyping(null);
  go(field);
  const take = vi.fn();
  typing.handOver(take);
  expect(take).not.toHaveBeenCalled();
  field.remove();
});

test('tells how often the card was pressed in all', () => {
  const card = document.body.appendChild(document.createElement('section'));
  const typing = catchTyping(card);
  fireEvent.pointerDown(card);
  // The event's own click count replaces the stored one instead of adding to it, hence 2 and not
  // 3.
  fireEvent.mouseDown(card, { detail: 2 });
  type(['8']);
  const take = vi.fn();
  typing.handOver(take);
  expect(take).toHaveBeenCalledExactlyOnceWith('8', 2);
  card.remove();
});
