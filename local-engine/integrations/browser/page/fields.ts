import { canBePassword } from '../canBePassword';
import { getOptionName } from './controls';
import { getRawText, getText, listAll, listLabelledBy, normalizeSpaces } from './dom';
import { joinTexts, listTexts } from './listTexts';
import type { Surroundings } from './places';

export type FormField = [name: string, value: string];

const MAX_LABEL = 100;

const fields =
  'input, select, textarea, [contenteditable=""], [contenteditable=true], [contenteditable=plaintext-only], [aria-checked], [aria-pressed=true], [aria-selected=true]';

/** Lists the editors whose text is a document of its own, as in many web mailers. */
const listEditors = (): Element[] =>
  (listAll('iframe') as HTMLIFrameElement[]).flatMap(({ contentDocument }) =>
    contentDocument?.body?.isContentEditable ? [contentDocument.body] : [],
  );

/** Lists what holds a text or a choice, in the whole page. */
export const listFields = (): HTMLInputElement[] =>
  [...listAll(fields), ...listEditors()].filter(
    (one) =>
      !one.matches('input') ||
      !/^(hidden|submit|button|image|reset)$/.test((one as HTMLInputElement).type),
  ) as HTMLInputElement[];

/** Whether something that is no field is ticked or selected, such as a file in a list. */
const getState = (one: Element): string | null =>
  one.ariaChecked ?? one.ariaPressed ?? one.ariaSelected;

export const isText = (one: HTMLInputElement): boolean =>
  getState(one) === null && !/^(checkbox|radio|select-one|range)$/.test(one.type);

const isRadio = (one: Element): boolean => one.matches('[type=radio]');

/** Returns the words of a label, or what its picture is called, without the field's own text. */
function getLabelText(one: Element): string {
  const [label] = (one as HTMLInputElement).labels ?? [];
  return joinTexts(listTexts([...(label?.childNodes ?? [])], one));
}

/** Many pages hide the box of a tick and draw another one beside its label. */
export const isSeen = (one: HTMLInputElement): boolean =>
  one.checkVisibility() || [...(one.labels ?? [])].some((label) => label.checkVisibility());

/** Returns what a page calls a field. */
export const listNames = (one: Element): string[] =>
  [
    getLabelText(one),
    listLabelledBy(one).join(' '),
    one.ariaLabel,
    (one as HTMLInputElement).placeholder,
  ]
    .map(normalizeSpaces)
    .filter(Boolean);

export const getOwnName = (one: HTMLInputElement): string =>
  listNames(one)[0] ||
  (getState(one) === null ? '' : getText(one).slice(0, MAX_LABEL)) ||
  one.title ||
  // Editors have none.
  (one.name ?? '');

/** Returns "on" or "off" for a switch or tick, else an empty text. */
export function readState(one: HTMLInputElement): string {
  const isTick = /^(checkbox|radio)$/.test(one.type);
  const state = one.ariaChecked ?? one.ariaPressed ?? (isTick && String(one.checked));
  return state ? (state === 'true' ? 'on' : 'off') : '';
}

export function getKind(one: HTMLInputElement): 'text' | 'password' | 'list' | 'tick' {
  if (one.matches('select')) return 'list';
  const ticks = '[type=checkbox], [type=radio], [role=checkbox], [role=radio], [role=switch]';
  if (one.matches(ticks)) return 'tick';
  return one.type === 'password' ? 'password' : 'text';
}

/** Whether something was chosen that the page did not offer from the start. */
export function isChosen(one: HTMLInputElement): boolean {
  if (/^(checkbox|radio)$/.test(one.type)) return one.checked !== one.defaultChecked;
  const { options, selectedIndex } = one as unknown as HTMLSelectElement;
  const first = options && [...options].findIndex(({ defaultSelected }) => defaultSelected);
  return options ? selectedIndex !== Math.max(0, first) : !one.matches('[role=tab]');
}

const getWritten = (one: HTMLInputElement): string =>
  one.matches('input, textarea') ? one.value : getRawText(one).trim();

/** Lists what has been written in a page, without its passwords. */
export const listWritten = (isLeftOut = (_: Element): boolean => false): string[] =>
  listFields()
    .filter((one) => isText(one) && one.type !== 'password' && !isLeftOut(one))
    .map(getWritten)
    .filter(Boolean);

/** Whether a choice is another one than its page has offered. A slider has no default. */
const hasChosen = (one: HTMLInputElement): boolean =>
  one.type === 'range' ? (values.get(one) ?? one.value) !== one.value : isChosen(one);

/** Whether somebody has written or chosen something in a page, apart from these texts and what is left out. */
export const isFilledIn = (
  isLeftOut = (_: Element): boolean => false,
  texts: string[] = [],
): boolean =>
  listFields().some((one) => {
    if (!isText(one)) return one.matches('input, select') && hasChosen(one);
    const written = getWritten(one);
    const isOwn = written === (one.defaultValue ?? '') || texts.includes(normalizeSpaces(written));
    return !isOwn && !isLeftOut(one);
  });

/** Lists what can be chosen in a list, with the words of each option and its whole name. */
export const listOptions = (one: HTMLInputElement): { words: string; name: string }[] =>
  [...((one as unknown as HTMLSelectElement).options ?? [])].map((option) => ({
    words: getText(option),
    name: getOptionName(option),
  }));

/** Returns what a field holds, as its user knows it. */
export function getValue(one: HTMLInputElement): string {
  const isNative = /^(checkbox|radio)$/.test(one.type);
  const isOff = isNative ? !one.checked : getState(one) === 'false';
  if (getState(one) === 'true') return 'on';
  if (isOff || (one.value === '' && !isNative)) return '';
  if (isRadio(one)) return getOwnName(one);
  if (isNative) return 'on';
  if (one.type === 'password' && canBePassword(one.value)) return '••••';
  const options = (one as unknown as HTMLSelectElement).selectedOptions;
  if (options) return [...options].map(getOptionName).join(', ');
  if (one.files) return [...one.files].map(({ name }) => name).join(', ');
  return getWritten(one);
}

/** What fields held before somebody has used them. Many pages change the default with the value. */
const values = new WeakMap<EventTarget, string>();

export const isEmptied = (one: HTMLInputElement): boolean =>
  !isRadio(one) && Boolean(values.get(one)) && !getValue(one);

export const watchFields = (): void =>
  addEventListener(
    'focusin',
    (event) => {
      const [field] = event.composedPath() as HTMLInputElement[];
      if (field?.matches(fields) && !values.has(field)) values.set(field, getValue(field));
    },
    true,
  );

/** Tells fields apart, also those of several frames. The buttons of a group are one. */
function getFieldId(one: HTMLInputElement, all: HTMLInputElement[]): string {
  const { ownerDocument: page } = one;
  const fields = all.filter(({ ownerDocument }) => ownerDocument === page);
  const id = isRadio(one)
    ? `${[...page.forms].indexOf(one.form as HTMLFormElement)} ${one.name}`
    : fields.indexOf(one);
  return `${page.defaultView?.performance.timeOrigin} ${id}`;
}

/** Lists fields with these ids. Ticks come with their labels, which say what is chosen. */
export function listWithLabels(ids: string[]): Set<Node> {
  const all = ids.length > 0 ? listFields() : [];
  const found = all.filter((one) => ids.includes(getFieldId(one, all)));
  return new Set(
    found.flatMap((one) => [one, ...(getKind(one) === 'tick' ? (one.labels ?? []) : [])]),
  );
}

/** Reads the fields of a page as their user knows them. */
export class FieldReader {
  private readonly names: string[];

  constructor(
    private readonly all: HTMLInputElement[],
    private readonly surroundings: Surroundings,
  ) {
    this.names = all.map(getOwnName);
  }

  getName(one: HTMLInputElement): string {
    if (isRadio(one)) {
      const group = one.closest('fieldset, [role=radiogroup]');
      const legend = group?.querySelector(':scope > legend') ?? null;
      return getText(legend) || group?.ariaLabel || (group && listLabelledBy(group)[0]) || one.name;
    }
    const name = getOwnName(one);
    // Each entry of a list can have a field of this name, such as "Quantity".
    const isAlone = this.names.indexOf(name) === this.names.lastIndexOf(name);
    const words = isAlone
      ? ''
      : normalizeSpaces(this.surroundings.findEntry(one)?.text).slice(0, 80);
    return words ? `${words} – ${name}` : name;
  }

  getId = (one: HTMLInputElement): string => getFieldId(one, this.all);

  /** Returns what a radio button chooses. */
  getOption = (one: HTMLInputElement): string => (isRadio(one) ? getOwnName(one) : '');

  read = (one: HTMLInputElement): FormField => [this.getName(one), getValue(one)];
}
