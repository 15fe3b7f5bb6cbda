/*
 * Discourages browsers and password managers from filling plain text fields by changing the
 * attributes they look at. Installing the guard first handles the fields and forms already in the
 * page, then a mutation observer sends added elements through the same functions. A changed field
 * gets a mark, which prevents a second change and tells the observer whose placeholder to break
 * again when other code resets it. Forms come after their fields, because the check of a form
 * reads autocomplete values that the fields have just received.
 */
import { insertZeroWidthSpaces } from './autofillFields';

type Field = HTMLInputElement | HTMLTextAreaElement;

const guardedAttribute = 'data-no-autofill-seq77-done';

/**
 * Input types that contain no plain text, or for which autofill is useful. Their fields are not
 * changed.
 */
const ignoredTypes = new Set(
  (
    'email password tel file checkbox radio range hidden color date time datetime-local month ' +
    'week submit button reset image number'
  ).split(' '),
);

/**
 * The keyword must stand between characters that are not letters, in either case. So "name2" and
 * "user_name" match, but "firstName" does not.
 */
const personalName =
  /(?:^|[^a-z])(?:name|title|role|org|organization|company|address|phone|email|first|last|given|family|nick)(?:[^a-z]|$)/i;

const isField = (node: Node): node is Field =>
  node instanceof HTMLInputElement || node instanceof HTMLTextAreaElement;

/**
 * A missing attribute reads as an empty text, so callers treat unset and empty alike.
 */
const readAttribute = (element: Element, name: string) =>
  (element.getAttribute(name) ?? '').trim().toLowerCase();

export const breakPlaceholderWords = (text: string): string =>
  insertZeroWidthSpaces(text, /\b(?:name|organization|company|(?:role|title|address)\b)/gi);

export function shouldGuardAutofill(field: Element): boolean {
  if (!isField(field)) return false;
  if (field instanceof HTMLInputElement && ignoredTypes.has(readAttribute(field, 'type'))) {
    return false;
  }
  // An explicit value such as "email" counts as a wish for autofill and is left alone. The search
  // for the allowing attribute includes the field itself.
  return (
    ['', 'off'].includes(readAttribute(field, 'autocomplete')) &&
    !['email', 'tel'].includes(readAttribute(field, 'inputmode')) &&
    !field.closest('[data-autofill-allow-seq77]') &&
    !field.hasAttribute('data-no-autofill-seq77') &&
    field.getAttribute(guardedAttribute) !== '1'
  );
}

function breakPlaceholder(field: Element): void {
  const placeholder = field.getAttribute('placeholder') ?? '';
  const broken = breakPlaceholderWords(placeholder);
  // The observer watches this attribute, and even writing an equal value would notify it. Without
  // the comparison, it would trigger itself endlessly.
  if (broken !== placeholder) field.setAttribute('placeholder', broken);
}

/**
 * Turns "contact.email" into "contact-email" and then into "tolva-field-contact-ex".
 */
const createNeutralName = (name: string) =>
  `tolva-field-${name
    .replace(/[^a-z0-9]+/gi, '-')
    .replace(/name|title|role|org|company|address|phone|email/gi, (word) => `${word[0]}x`)}`;

/** Disables autofill for a plain text field. Returns whether the field was changed. */
export function guardAutofillField(field: Element): boolean {
  if (!shouldGuardAutofill(field)) return false;
  field.setAttribute('autocomplete', 'off');
  if (field instanceof HTMLInputElement) {
    field.setAttribute('autocorrect', 'off');
    if (!field.hasAttribute('autocapitalize')) field.setAttribute('autocapitalize', 'off');
  }
  field.setAttribute('data-1p-ignore', 'true');
  field.setAttribute('data-lpignore', 'true');
  field.setAttribute('data-form-type', 'other');
  field.setAttribute('data-bwignore', 'true');
  const name = field.getAttribute('name') ?? '';
  // After this, the field can no longer be found or submitted under its original name.
  if (personalName.test(name)) field.setAttribute('name', createNeutralName(name));
  breakPlaceholder(field);
  field.setAttribute(guardedAttribute, '1');
  return true;
}

const autofillInputs = 'input[type="email" i], input[type="password" i]';

function guardForm(form: Element): void {
  if (form.hasAttribute('autocomplete') || form.querySelector(autofillInputs)) return;
  const chosen = [...form.querySelectorAll('[autocomplete]')];
  // This also holds for a form without such fields, because the list is then empty. One field with
  // another value keeps the form unchanged.
  if (chosen.every((field) => readAttribute(field, 'autocomplete') === 'off')) {
    form.setAttribute('autocomplete', 'off');
  }
}

/**
 * The search does not include the root itself, so the observer handles an added element
 * separately.
 */
function guardDescendants(root: Document | Element): void {
  for (const field of root.querySelectorAll('input, textarea')) guardAutofillField(field);
  for (const form of root.querySelectorAll('form')) guardForm(form);
}

/**
 * Disables autofill for all current and future fields of a page. Returns a function that stops
 * it.
 */
export function installAutofillGuard(page: Document): () => void {
  guardDescendants(page);
  const observer = new MutationObserver((changes) => {
    for (const { type, target, addedNodes } of changes) {
      if (type === 'attributes') {
        const field = target as Element;
        if (field.getAttribute(guardedAttribute) === '1') breakPlaceholder(field);
        continue;
      }
      for (const node of addedNodes) {
        if (!(node instanceof Element)) continue;
        guardAutofillField(node);
        guardDescendants(node);
        if (node instanceof HTMLFormElement) guardForm(node);
      }
    }
  });
  // The attribute filter also switches on attribute records, so those that arrive concern
  // placeholders alone.
  observer.observe(page.documentElement, {
    childList: true,
    subtree: true,
    attributeFilter: ['placeholder'],
  });
  // Changes already made to the page stay in place.
  return () => observer.disconnect();
}
