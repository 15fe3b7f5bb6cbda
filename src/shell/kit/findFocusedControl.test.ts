// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import { findFocusedControl } from './findFocusedControl';

const find = (id: string) => document.getElementById(id) as HTMLButtonElement;
// The elements are new for each test, but the module under test remembers the last focused one
// across tests.
beforeEach(() => {
  document.body.innerHTML =
    '<div id="card"><button id="allow">Allow</button></div><button id="other">Other</button>';
});

it('finds the button that lost the focus because it was disabled', () => {
  find('allow').focus();
  expect(findFocusedControl(find('card'))).toBe(find('allow'));
  // Some browsers blur a button by themselves when it is disabled.
  find('allow').blur();
  // With the focus already on the body, the button can only be found through the remembered
  // `focusin` target and its disabled state.
  find('allow').disabled = true;
  expect(document.activeElement).toBe(document.body);
  expect(findFocusedControl(find('card'))).toBe(find('allow'));
});

it('finds nothing after the focus was moved elsewhere', () => {
  find('allow').focus();
  find('allow').blur();
  // The button is still the last one focused, but it is enabled, so it did not lose the focus by
  // being disabled.
  expect(findFocusedControl(find('card'))).toBeNull();
  find('other').focus();
  // Disabling it now must not matter, because the focus has moved to a button outside the card.
  find('allow').disabled = true;
  expect(findFocusedControl(find('card'))).toBeNull();
});
