import { isButton } from './controls';
import { getText, listAll, listBoxes, normalizeSpaces } from './dom';

/**
 * The origin is the only one that may get the text: the page may have navigated since it was
 * chosen. Nothing can navigate between the check and the text.
 */
export interface Entry {
  text: string;
  origin: string;
}

export interface FieldEntry extends Partial<Entry> {
  text: string;
  /** The only document that may get the text, by its `timeOrigin`. */
  loadedAt?: number;
  isSecret: boolean;
}

/** The fields that got a secret, and the secrets, which the page may copy to other fields. */
const filledSecrets = new Set<Element | string>();

export function fillElement(
  element: Element,
  { text, origin, loadedAt, isSecret }: FieldEntry,
): boolean {
  if (origin !== undefined && location.origin !== origin) return false;
  if (loadedAt !== undefined && performance.timeOrigin !== loadedAt) return false;
  const field = element as HTMLInputElement;
  // The text of a button is what it says.
  if (!field.matches('input, textarea') || isButton(field)) return false;
  // Some sites make a field editable only when it is focused.
  field.focus();
  if (field.readOnly || field.disabled) return false;
  const value = field.maxLength < 0 ? text : text.slice(0, field.maxLength);
  if (isSecret) filledSecrets.add(field).add(value);
  field.value = value;
  // Such as words in a field for a date.
  if (field.value === '' && value !== '') return false;
  for (const type of ['input', 'change'])
    field.dispatchEvent(new Event(type, { bubbles: true, composed: true }));
  return true;
}

function holdsText(box: Element, text: string): boolean {
  const texts = document.createTreeWalker(box, NodeFilter.SHOW_TEXT);
  while (texts.nextNode())
    if (normalizeSpaces(texts.currentNode.nodeValue) === normalizeSpaces(text)) return true;
  return false;
}

/**
 * Whether just this text stands in the nearest box around a field that has any words, or beside it if that
 * is only its label. "Ben" can have become somebody of that name.
 */
export function showsBeside(field: Element, text: string): boolean {
  const box = listBoxes(field).find(getText) ?? field;
  const beside = box.matches('label') ? [box.previousElementSibling, box.nextElementSibling] : [];
  return [box, ...beside].some((one) => one !== null && holdsText(one, text));
}

/**
 * Whether a field has opened a list, from which Enter could take something. A search only takes what is
 * marked there.
 */
export function offersChoices(field: Element, isSearch: boolean): boolean {
  const marked = `[aria-selected=true], #${CSS.escape(field.getAttribute('aria-activedescendant') || '-')}`;
  const written = normalizeSpaces((field as HTMLInputElement).value).toLowerCase();
  const isOther = (one: Element) => getText(one).toLowerCase() !== written;
  return (
    field.matches('[role=combobox], [aria-autocomplete], [aria-haspopup=listbox]') &&
    listAll('[role=listbox]').some(
      (one) =>
        one.checkVisibility() && (!isSearch || [...one.querySelectorAll(marked)].some(isOther)),
    )
  );
}

function findFocused(): HTMLInputElement | null {
  let focused = document.activeElement;
  while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
  return focused instanceof HTMLInputElement ? focused : null;
}

/** Types a digit like a keyboard: into the focused field, wherever the page has moved the focus. */
export function typeDigit(
  first: Element,
  { text: digit, origin, isFirst }: Entry & { isFirst: boolean },
): boolean {
  if (location.origin !== origin) return false;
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
    filledSecrets.add(field);
    field.value = field.maxLength === 1 ? digit : field.value + digit;
    field.dispatchEvent(
      new InputEvent('input', { ...options, data: digit, inputType: 'insertText' }),
    );
    field.dispatchEvent(new Event('change', options));
  }
  press('keyup');
  return true;
}

export function isSecretField(element: Element): boolean {
  const { type, name, value } = element as HTMLInputElement;
  return (
    type === 'password' ||
    /password|one-time-code|cc-/.test(element.getAttribute('autocomplete') ?? '') ||
    /otp|2fa|mfa|passw|pwd/i.test(name) ||
    filledSecrets.has(element) ||
    filledSecrets.has(value)
  );
}
