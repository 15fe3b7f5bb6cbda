import type { Entries } from '../../../src/engine/sandbox/entries';
import type { Send } from '../message';
import { selectorOf } from './describeElement';

const fields = 'input, textarea, select';
type Field = HTMLInputElement;
/** What is no entry. */
const untold = /^(file|hidden|submit|button|image|reset)$/;
const secretUse = /password|one-time-code|cc-/;
const isTick = ({ type }: Field): boolean => type === 'checkbox' || type === 'radio';
const readField = (field: Field) => (isTick(field) ? field.checked : field.value);

/** How long after a touch, in ms, an app may still be busy with what follows from it. */
const TOUCH_LASTS = 5000;

/**
 * Tells what the user enters into the fields of the app, also when only the app's answer to it has
 * changed, and enters what they have entered into another frame of the same app, as if by hand: its
 * scripts notice it.
 */
export function shareEntries(send: Send, isReady: () => Promise<unknown>) {
  const entries: Entries = {};
  const isLoaded = new Promise((resolve) => window.addEventListener('load', resolve));

  // A page may show a password in letters, in a field that is none any more.
  const passwords = new WeakSet<Element>();
  const notePasswords = () => {
    for (const field of document.querySelectorAll('[type=password]')) passwords.add(field);
  };
  void isLoaded.then(notePasswords);
  const isSecret = (field: Field): boolean =>
    passwords.has(field) || secretUse.test(field.autocomplete);

  const tell = () => send({ type: 'tolva-canvas:entries', entries });
  const note = ({ target, isTrusted }: Event) => {
    const field = target as Field;
    if (!isTrusted || !field.matches?.(fields) || untold.test(field.type)) return;
    notePasswords();
    if (isSecret(field)) return;
    const selector = selectorOf(field);
    // They are entered again in this order, and of several choices the last one counts.
    delete entries[selector];
    entries[selector] = readField(field);
    tell();
  };
  window.addEventListener('input', note, true);
  window.addEventListener('change', note, true);

  let touchedAt = Number.NEGATIVE_INFINITY;
  /** What the app itself has emptied or reset, after a press of the user, must not come back. */
  const noteChanges = ({ isTrusted }: Event) => {
    if (!isTrusted) return;
    touchedAt = performance.now();
    setTimeout(() => {
      for (const [selector, value] of Object.entries(entries)) {
        const field = document.querySelector<Field>(selector);
        if (field?.matches(fields) && readField(field) !== value) {
          entries[selector] = readField(field);
        }
      }
      tell();
    });
  };
  window.addEventListener('click', noteChanges, true);
  window.addEventListener('keyup', noteChanges, true);
  const changes = new MutationObserver(() => {
    if (performance.now() - touchedAt < TOUCH_LASTS) tell();
  });
  changes.observe(document, {
    subtree: true,
    childList: true,
    attributes: true,
    characterData: true,
  });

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
