import { isCounter, listChosenButtons } from './choices';
import type { Press } from './describePress';
import { getText, isInside, listAll, listBoxes } from './dom';
import {
  type FieldReader,
  type FormField,
  getKind,
  getValue,
  isChosen,
  isEmptied,
  isSeen,
  isText,
  listNames,
} from './fields';
import type { Place } from './places';
import type { SearchForm } from './searchForms';

/** What is used, and the parts of its page that tell what this does. */
export interface Parts {
  pressed: HTMLInputElement;
  isTyped: boolean;
  /** Whether the browser itself sends the form. */
  submitsForm: boolean;
  /** The fields of the form. */
  inputs: HTMLInputElement[];
  fieldsOfPage: HTMLInputElement[];
  place: Place;
  search: SearchForm;
  reader: FieldReader;
}

/** Whether it only searches. A script could also use the other texts that it finds in the page. */
function isSearch(
  { pressed, isTyped, submitsForm, inputs, search }: Parts,
  filled: HTMLInputElement[],
): boolean {
  const texts = inputs.filter(isText);
  if (submitsForm && texts.length > 0) return texts.every((one) => search.isSearchField(one));
  return isTyped
    ? search.isSearchField(pressed)
    : search.hasSearchButton && (submitsForm || !filled.some(isText));
}

/** Lists the fields that are sent. Without a form, these are those in the place and what was chosen. */
function listSent({ pressed, isTyped, submitsForm, ...parts }: Parts): HTMLInputElement[] {
  const { inputs, fieldsOfPage, place, search } = parts;
  if (submitsForm) return inputs;
  if (isTyped && search.isSearchField(pressed)) return [];
  const findDialog = (one: Element) => one.closest('dialog, [role=dialog]');
  const dialog = findDialog(pressed) ?? document.documentElement;
  const fields = fieldsOfPage.filter((one) => isInside(one, dialog) && !search.isSearchField(one));
  const texts = fields.filter((one) => isSeen(one) && isText(one));
  const box = listBoxes(pressed).find((each) => texts.every((one) => isInside(one, each)));
  // A page can fold away more of the same letter, such as who gets a copy.
  const isFolded = (one: HTMLInputElement) =>
    texts.length > 0 &&
    listNames(one).length > 0 &&
    findDialog(one) === findDialog(pressed) &&
    isInside(one, box ?? dialog);
  return fields.filter(
    (one) =>
      (isSeen(one) || isFolded(one)) &&
      (isInside(one, place.box) || isChosen(one) || getKind(one) === 'tick'),
  );
}

/** Reads what a press sends. */
export function readForm(parts: Parts): Press['form'] {
  const { pressed, submitsForm, search, reader } = parts;
  const sent = listSent(parts).filter((one) => one !== pressed && !isCounter(one));
  const filled = sent.filter(getValue);
  const buttons = listChosenButtons(pressed).filter(
    (one) => !filled.includes(one as HTMLInputElement),
  );
  const isDefault = (one: HTMLInputElement) =>
    submitsForm ? one.checked && one.defaultChecked : !isChosen(one);
  return {
    isSearch: isSearch(parts, filled),
    isQuestion: search.isQuestion,
    fields: [
      ...filled.map(reader.read),
      ...buttons.map((one): FormField => [one.ariaLabel || getText(one), 'on']),
    ],
    ids: filled.map(reader.getId),
    emptied: sent.filter(isEmptied).map((one) => ({
      id: reader.getId(one),
      field: [reader.getName(one), getKind(one) === 'tick' ? 'off' : '–'],
    })),
    defaults: filled.filter(isDefault).map(reader.getId),
    hasText: filled.some(isText),
    isSubmitted: submitsForm,
  };
}

/** Reads an attribute also if the form has a field with the name "getAttribute". */
const readAttribute = (one: Element | null | undefined, name: string): string =>
  (one && Element.prototype.getAttribute.call(one, name)) ?? '';

/**
 * Lists what a press leads to, also what nobody sees: its address as the page has written it, and the hidden
 * fields of its form.
 */
export function listHidden(
  pressed: Element,
  form: HTMLFormElement | null,
  button: Element | undefined,
): FormField[] {
  const fields = (listAll('input[type=hidden]') as HTMLInputElement[]).filter(
    (one) => form !== null && one.form === form,
  );
  const address =
    readAttribute(pressed.closest('a[href]'), 'href') ||
    readAttribute(button, 'formaction') ||
    readAttribute(form, 'action');
  return [['', address], ...fields.map(({ name, value }): FormField => [name, value])];
}
