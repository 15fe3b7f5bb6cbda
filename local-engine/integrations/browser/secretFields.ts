import type { Frame, Locator } from 'playwright-core';
import { scaleTimeout } from '../../base/scaleTimeout';
import { evaluateIsolated } from './evaluateIsolated';

const OPTIONS = { timeout: scaleTimeout(5000) };

/** What the isolated world of a page remembers, as long as the page stays open. */
interface IsolatedWorld {
  /** The fields that got a secret, and the secrets, which the page may copy to other fields. */
  filledSecrets?: Set<Element | string>;
}

/**
 * The origin is the only one that may get the text: the page may have navigated since it was
 * chosen. The functions below run inside the page, where nothing can navigate between their check
 * and the text.
 */
interface Entry {
  text: string;
  origin: string;
}

/** Tells a document from the one that follows in its place. */
export const readLoadTime = (): number => performance.timeOrigin;

interface FieldEntry extends Partial<Entry> {
  text: string;
  /** The only document that may get the text. */
  loadedAt?: number;
  isSecret: boolean;
}

/** Returns false if the field does not take the text, or not in this way. */
export function fillElement(
  element: Element,
  { text, origin, loadedAt, isSecret }: FieldEntry,
): boolean {
  if (origin !== undefined && location.origin !== origin) return false;
  if (loadedAt !== undefined && performance.timeOrigin !== loadedAt) return false;
  if (!element.matches('input, textarea')) return false;
  const field = element as HTMLInputElement;
  // Some sites make a field editable only when it is focused.
  field.focus();
  if (field.readOnly || field.disabled) return false;
  const value = field.maxLength < 0 ? text : text.slice(0, field.maxLength);
  if (isSecret) {
    const world = globalThis as IsolatedWorld;
    world.filledSecrets = new Set([...(world.filledSecrets ?? []), field, value]);
  }
  field.value = value;
  // Such as words in a field for a date.
  if (field.value === '' && value !== '') return false;
  for (const type of ['input', 'change'])
    field.dispatchEvent(new Event(type, { bubbles: true, composed: true }));
  return true;
}

/** Types a digit like a keyboard: into the focused field, wherever the page has moved the focus. */
function typeDigit(
  first: Element,
  { text: digit, origin, isFirst }: Entry & { isFirst: boolean },
): boolean {
  if (location.origin !== origin) return false;
  const findFocused = (): HTMLInputElement | null => {
    let focused = document.activeElement;
    while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
    return focused instanceof HTMLInputElement ? focused : null;
  };
  const options = { bubbles: true, composed: true, cancelable: true };
  const press = (type: string): boolean => {
    const key = { key: digit, code: `Digit${digit}`, keyCode: digit.charCodeAt(0) };
    return findFocused()?.dispatchEvent(new KeyboardEvent(type, { ...options, ...key })) ?? false;
  };
  if (isFirst) {
    (first as HTMLInputElement).value = '';
    (first as HTMLInputElement).focus();
  }
  // A page that handles the key itself cancels the event.
  const isLeftToBrowser = press('keydown') && press('keypress');
  const field = findFocused();
  if (field && isLeftToBrowser) {
    const world = globalThis as IsolatedWorld;
    world.filledSecrets = new Set([...(world.filledSecrets ?? []), field]);
    field.value = field.maxLength === 1 ? digit : field.value + digit;
    field.dispatchEvent(
      new InputEvent('input', { ...options, data: digit, inputType: 'insertText' }),
    );
    field.dispatchEvent(new Event('change', options));
  }
  press('keyup');
  return true;
}

/** Returns the first match that can be used, or null. */
async function findField(place: Frame | Locator, selector: string): Promise<Locator | null> {
  const field = place.locator(selector).first();
  return (await field.count()) > 0 ? field.and(place.locator(':enabled')) : null;
}

/** Fills the first field that matches. Returns false if there is none or if the page has changed. */
export async function fillField(
  place: Frame | Locator,
  selector: string,
  entry: Parameters<typeof fillElement>[1],
): Promise<boolean> {
  const field = await findField(place, selector);
  return field !== null && evaluateIsolated(field, fillElement, entry, OPTIONS);
}

/** Types a one-time code, for which some sites have a separate field for each digit. */
export async function typeCode(
  frame: Frame,
  selector: string,
  { text, origin }: Entry,
): Promise<boolean> {
  const field = await findField(frame, selector);
  if (!field) return false;
  for (const [index, digit] of [...text].entries()) {
    const entry = { text: digit, origin, isFirst: index === 0 };
    if (!(await evaluateIsolated(field, typeDigit, entry, OPTIONS))) return false;
  }
  return true;
}

/** Whether a model may not read what a field holds, also while the page shows it. */
export const isSecretField = (field: Locator, timeout: number): Promise<boolean> =>
  evaluateIsolated(
    field,
    (element) => {
      const { type, name, value } = element as HTMLInputElement;
      const { filledSecrets } = globalThis as IsolatedWorld;
      return (
        type === 'password' ||
        /password|one-time-code|cc-/.test(element.getAttribute('autocomplete') ?? '') ||
        /otp|2fa|mfa|passw|pwd/i.test(name) ||
        filledSecrets?.has(element) === true ||
        filledSecrets?.has(value) === true
      );
    },
    null,
    { timeout },
  );
