import { breakWords } from './autofillFields';

type Field = HTMLInputElement | HTMLTextAreaElement;

const doneMark = 'data-no-autofill-seq77-done';

/** Types that hold no plain text, or data that people do want to have filled in. */
const untouchedTypes = new Set(
  (
    'email password tel file checkbox radio range hidden color date time datetime-local month ' +
    'week submit button reset image number'
  ).split(' '),
);

const personalName =
  /(?:^|[^a-z])(?:name|title|role|org|organization|company|address|phone|email|first|last|given|family|nick)(?:[^a-z]|$)/i;

const isField = (node: Node): node is Field =>
  node instanceof HTMLInputElement || node instanceof HTMLTextAreaElement;

const readAttribute = (element: Element, name: string) =>
  (element.getAttribute(name) ?? '').trim().toLowerCase();

export const breakPlaceholderWords = (text: string): string =>
  breakWords(text, /\b(?:name|organization|company|(?:role|title|address)\b)/gi);

export function shouldGuardAutofill(field: Element): boolean {
  if (!isField(field)) return false;
  if (field instanceof HTMLInputElement && untouchedTypes.has(readAttribute(field, 'type'))) {
    return false;
  }
  return (
    ['', 'off'].includes(readAttribute(field, 'autocomplete')) &&
    !['email', 'tel'].includes(readAttribute(field, 'inputmode')) &&
    !field.closest('[data-autofill-allow-seq77]') &&
    !field.hasAttribute('data-no-autofill-seq77') &&
    field.getAttribute(doneMark) !== '1'
  );
}

function breakPlaceholder(field: Element): void {
  const placeholder = field.getAttribute('placeholder') ?? '';
  const broken = breakPlaceholderWords(placeholder);
  if (broken !== placeholder) field.setAttribute('placeholder', broken);
}

const impersonalName = (name: string) =>
  `tolva-field-${name
    .replace(/[^a-z0-9]+/gi, '-')
    .replace(/name|title|role|org|company|address|phone|email/gi, (word) => `${word[0]}x`)}`;

/** Marks a plain text field as none of a person's data. Tells whether it did. */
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
  if (personalName.test(name)) field.setAttribute('name', impersonalName(name));
  breakPlaceholder(field);
  field.setAttribute(doneMark, '1');
  return true;
}

const wantsAutofill = 'input[type="email" i], input[type="password" i]';

function guardForm(form: Element): void {
  if (form.hasAttribute('autocomplete') || form.querySelector(wantsAutofill)) return;
  const chosen = [...form.querySelectorAll('[autocomplete]')];
  if (chosen.every((field) => readAttribute(field, 'autocomplete') === 'off')) {
    form.setAttribute('autocomplete', 'off');
  }
}

function guardInside(root: Document | Element): void {
  for (const field of root.querySelectorAll('input, textarea')) guardAutofillField(field);
  for (const form of root.querySelectorAll('form')) guardForm(form);
}

/** Guards the fields of a page now and from then on, until the returned function is called. */
export function installAutofillGuard(page: Document): () => void {
  guardInside(page);
  const observer = new MutationObserver((changes) => {
    for (const { type, target, addedNodes } of changes) {
      if (type === 'attributes') {
        const field = target as Element;
        if (field.getAttribute(doneMark) === '1') breakPlaceholder(field);
        continue;
      }
      for (const node of addedNodes) {
        if (!(node instanceof Element)) continue;
        guardAutofillField(node);
        guardInside(node);
        if (node instanceof HTMLFormElement) guardForm(node);
      }
    }
  });
  observer.observe(page.documentElement, {
    childList: true,
    subtree: true,
    attributeFilter: ['placeholder'],
  });
  return () => observer.disconnect();
}
