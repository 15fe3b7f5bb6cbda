// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it } from 'vitest';
import { breakNameWords } from './autofillFields';
import { breakPlaceholderWords, guardAutofillField, installAutofillGuard } from './autofillGuard';

/**
 * Shows the invisible spaces as vertical bars, so that expected texts are readable. A missing
 * attribute stays null.
 */
const showZeroWidthSpaces = (text: string | null) => text?.replaceAll('\u200b', '|') ?? null;

function add(html: string): Element {
  document.body.insertAdjacentHTML('beforeend', html);
  return document.body.lastElementChild as Element;
}

/**
 * Does nothing until a test installs the guard. The tests share one document, so an observer left
 * running would also change the fields of later tests.
 */
let stop = () => {};
beforeEach(() => {
  document.body.innerHTML = '';
});
afterEach(() => stop());

// "Rename" stays whole because a keyword must start a word. "names" is broken but "roles" is not,
// because "role", "title" and "address" must also end there.
it.each([
  ['Your name', 'Your n|ame'],
  ['Rename, names, Organizations', 'Rename, n|ames, O|rganizations'],
  ['role, roles, Title and ADDRESS', 'r|ole, roles, T|itle and A|DDRESS'],
])('inserts invisible spaces into the placeholder %j', (text, broken) => {
  expect(showZeroWidthSpaces(breakPlaceholderWords(text))).toBe(broken);
  // A second pass finds nothing, because the inserted space already separates the letters of the
  // keyword.
  expect(breakPlaceholderWords(breakPlaceholderWords(text))).toBe(breakPlaceholderWords(text));
});

// Labels have no word boundary rule, so "Rename" is broken here, unlike in a placeholder.
it('inserts invisible spaces into the keywords of a label', () => {
  expect(showZeroWidthSpaces(breakNameWords('Rename, Имя, НАЗВАНИЕ, роли, Роль'))).toBe(
    'Ren|ame, И|мя, Н|АЗВАНИЕ, роли, Р|оль',
  );
});

// "first" gets the prefix but keeps its letters, because it is missing from the list of shortened
// words. The last three names stay, because a letter directly precedes or follows the keyword.
it.each([
  ['user_name', 'tolva-field-user-nx'],
  ['Company[Title]', 'tolva-field-Cx-Tx-'],
  ['first', 'tolva-field-first'],
  ['username', 'username'],
  ['firstName', 'firstName'],
  ['rolex', 'rolex'],
])('renames a field from %j to %j', (name, expected) => {
  const field = add(`<input name="${name}">`);
  expect(guardAutofillField(field)).toBe(true);
  expect(field.getAttribute('name')).toBe(expected);
  expect(field.getAttribute('data-lpignore')).toBe('true');
  // The mark from the first call makes the second one return false.
  expect(guardAutofillField(field)).toBe(false);
});

it.each([
  '<input name="name" type="Password">',
  '<input name="name" autocomplete="email">',
  '<textarea name="name" inputmode="tel"></textarea>',
  '<input name="name" data-no-autofill-seq77="">',
  '<div data-autofill-allow-seq77><p><input name="name"></p></div>',
])('does not change %s', (html) => {
  add(html);
  const before = document.body.innerHTML;
  stop = installAutofillGuard(document);
  expect(document.body.innerHTML).toBe(before);
});

/** Mutation observers run before the next task. */
const waitForObserver = () => new Promise((resolve) => setTimeout(resolve));

it('protects fields that are added later, and placeholders that are set again', async () => {
  stop = installAutofillGuard(document);
  const form = add('<form><label><input placeholder="Name"></label></form>');
  await waitForObserver();
  const field = form.querySelector('input') as Element;
  expect(form.getAttribute('autocomplete')).toBe('off');
  expect(showZeroWidthSpaces(field.getAttribute('placeholder'))).toBe('N|ame');

  // Setting the same raw text twice checks that the guard reacts to the write itself, even after
  // it has already broken that text once.
  for (const text of ['Your title', 'Your title']) {
    field.setAttribute('placeholder', text);
    await waitForObserver();
    expect(showZeroWidthSpaces(field.getAttribute('placeholder'))).toBe('Your t|itle');
  }

  stop();
  const late = add('<input placeholder="Name">');
  await waitForObserver();
  expect(late.getAttribute('placeholder')).toBe('Name');
});

// The e-mail field protects the form's own setting, but the plain field beside it is still
// renamed, so the old name is no longer found.
it('keeps the autocomplete setting of a form with an e-mail field', () => {
  const form = add('<form><input type="email"><input name="first"></form>');
  stop = installAutofillGuard(document);
  expect(form.hasAttribute('autocomplete')).toBe(false);
  expect(form.querySelector('[name="first"]')).toBeNull();
});
