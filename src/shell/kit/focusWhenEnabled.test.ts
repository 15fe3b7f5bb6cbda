// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { restoreFocusToButtons } from './focusWhenEnabled';

/**
 * The cast lets the test set `disabled`; a wrong id only fails once the result is used.
 */
const find = (id: string) => document.getElementById(id) as HTMLButtonElement;

it('returns the focus to a button that is enabled again, unless the user has moved on', async () => {
  document.body.innerHTML = '<button id="save">Save</button><button id="other">Other</button>';
  restoreFocusToButtons();
  // Plays one round of work on the save button; `meanwhile` runs while it is disabled.
  const work = async (meanwhile = () => {}) => {
    find('save').focus();
    // Browsers blur a button by themselves when it is disabled.
    find('save').blur();
    find('save').disabled = true;
    meanwhile();
    find('save').disabled = false;
    // Mutation observers report in a microtask, so by the next timer the focus has been returned
    // or not.
    await new Promise((done) => setTimeout(done));
    return document.activeElement?.id;
  };
  expect(await work()).toBe('save');
  expect(await work(() => find('other').focus())).toBe('other');
  find('other').blur();
  // The press clears the waiting button, so the focus stays on the body.
  expect(await work(() => document.body.dispatchEvent(new Event('pointerdown')))).toBe('');
});
