import type { Entries } from '../../../src/engine/sandbox/entries';
import type { Send } from '../message';
import { selectorOf } from './describeElement';

const fields = 'input, textarea, select';
type Field = HTMLInputElement;
/** What is secret, or no entry. */
const untold = /^(password|file|hidden|submit|button|image|reset)$/;
const isTick = ({ type }: Field): boolean => type === 'checkbox' || type === 'radio';

/**
 * Tells what the user enters into the fields of the app, and enters what they have entered into
 * another frame of the same app, as if by hand: its scripts notice it.
 */
export function shareEntries(send: Send, isReady: () => Promise<unknown>) {
  const entries: Entries = {};
  const isLoaded = new Promise((resolve) => window.addEventListener('load', resolve));

  const note = ({ target, isTrusted }: Event) => {
    const field = target as Field;
    if (!isTrusted || !field.matches?.(fields) || untold.test(field.type)) return;
    entries[selectorOf(field)] = isTick(field) ? field.checked : field.value;
    send({ type: 'tolva-canvas:entries', entries });
  };
  window.addEventListener('input', note, true);
  window.addEventListener('change', note, true);

  return async (wanted: Entries): Promise<void> => {
    await isLoaded;
    // What the app has kept itself comes first, or it would write over this.
    await isReady();
    for (const [selector, value] of Object.entries(wanted)) {
      const field = document.querySelector<Field>(selector);
      if (!field?.matches(fields)) continue;
      entries[selector] = value;
      if (typeof value === 'boolean') {
        if (field.checked !== value) field.click();
      } else if (field.value !== value) {
        field.value = value;
        for (const type of ['input', 'change'])
          field.dispatchEvent(new Event(type, { bubbles: true }));
      }
    }
  };
}
