// @vitest-environment jsdom
import { fireEvent } from '@testing-library/react';
import { expect, it } from 'vitest';
import { keepFieldFocused } from './keepFieldFocused';

it('only enabled controls and open dialogs take the focus from the text field', () => {
  // The icons show that a press counts for the control around it: one lies in a disabled button,
  // the other in an enabled one.
  document.body.innerHTML = `
    <form class="composer">
      <textarea></textarea>
      <p>A bar of a call</p>
      <button disabled><svg class="icon"></svg></button>
      <button class="enabled"><svg></svg></button>
      <dialog open><p>Text that can be selected</p></dialog>
    </form>
    <p class="outside"></p>`;
  const stop = keepFieldFocused();
  // Browsers send only the first of the two events to disabled controls.
  const keepsFocus = (selector: string) => {
    const target = document.querySelector(selector) as Element;
    const isDisabled = target.closest(':disabled') !== null;
    // fireEvent returns false if a listener has prevented the default, which is what keeps the
    // focus in the field.
    return !(isDisabled ? fireEvent.pointerDown(target) : fireEvent.mouseDown(target));
  };
  expect(['form > p', ':disabled', '.icon'].map(keepsFocus)).toEqual([true, true, true]);
  const others = ['textarea', '.enabled', '.enabled svg', 'dialog p', '.outside'];
  // `.outside` is no control, but it lies outside the composer, so the press is ignored.
  expect(others.filter(keepsFocus)).toEqual([]);
  stop();
  // The same press was prevented above, so this shows that the listeners are gone.
  expect(keepsFocus('form > p')).toBe(false);
});
