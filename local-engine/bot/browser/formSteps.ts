import type { Locator } from 'playwright-core';
import type { Fields } from '../../base/http/input';
import { isSearchEngine } from '../../integrations/browser/addressText';
import { canBePassword } from '../../integrations/browser/canBePassword';
import { isCodeName, isPlace, namesSomebody } from '../../integrations/browser/codes';
import type { Press } from '../../integrations/browser/page/describePress';
import { normalizeSpaces } from '../../integrations/browser/page/dom';
import type { FormField } from '../../integrations/browser/page/fields';
import { isSerious, readPress } from '../../integrations/browser/press';
import { isOrderLabel, isSensitiveLabel } from '../../integrations/browser/sensitiveLabels';
import { getSite } from '../../integrations/browser/site';
import type { FoundElement, Tab } from '../../integrations/browser/tab';
import type { Turn } from '../turn/turn';
import { describeWish } from './askedSignIn';
import { type Details, isHidden, type PageStep } from './browserApprovals';
import type { Deed } from './browserRules';
import { readButtonPress, readClick } from './clickSteps';
import { hasGivenCode } from './givenCodes';
import { describePlace, listReceivers, readPressDetails } from './pressDetails';
import { findCompleted, findSentLogin } from './signInSteps';

export interface FormInput {
  fields: { ref: string; value: string }[];
  /** The button, or "Enter" for the key in the only field. */
  press?: string | undefined;
}

/** The elements of a form. They stay the same while the page reacts to what is filled in. */
export interface FormTargets {
  fields: { target: Locator; value: string }[];
  /** What is pressed afterwards: the button, or the field in which Enter is pressed. */
  pressed: FoundElement | undefined;
  isEnter: boolean;
}

export async function findForm(tab: Tab, { fields, press }: FormInput): Promise<FormTargets> {
  const isEnter = press === 'Enter';
  const refs = fields.map(({ ref }) => ref);
  const found = await tab.findElements(press && !isEnter ? [...refs, press] : refs);
  return {
    fields: fields.map(({ value }, index) => ({ ...(found[index] as FoundElement), value })),
    isEnter,
    pressed: isEnter ? found[0] : found[fields.length],
  };
}

/** Finds an option by its words, or by its whole name if other groups have the same words. */
export function findOption({ typedField }: Press, text: string) {
  const wanted = normalizeSpaces(text);
  const options = (typedField?.options ?? []).map((one, index) => ({ ...one, index }));
  const named = options.find(({ name }) => name === wanted);
  const alike = options.filter(({ words }) => words === wanted);
  const names = [...new Set(alike.map(({ name }) => name))];
  if (!named && names.length > 1)
    throw new Error(`Nothing was done: write the whole name, such as “${names.join('” or “')}”.`);
  return named ?? alike[0];
}

/** A field, with what is written or chosen there, and what a card calls that. */
type Entry = NonNullable<Press['typedField']> & { written: string; shown: string };

function toEntry(press: Press, text = ''): Entry {
  const { words = text, name = text } = findOption(press, text) ?? {};
  const field = press.typedField as NonNullable<Press['typedField']>;
  return { ...field, written: words, shown: name };
}

/** Whether an option does something as soon as it is chosen. "Buy" and "Rent" only filter homes. */
const isSeriousOption = (option: string): boolean =>
  isSensitiveLabel(option, 'link') && !isOrderLabel(option);

/** Whether a list or a tick does such a thing. */
const isSeriousChoice = ({ kind, name, written }: Entry): boolean =>
  kind === 'tick' ? isSensitiveLabel(name, 'button') : kind === 'list' && isSeriousOption(written);

const isChoice = ({ kind }: Entry): boolean => kind === 'list' || kind === 'tick';

/** Whether a site cannot know by an entry who comes: it chooses something, or asks for offers. */
function isAnonymous(entry: Entry, isLookup: boolean): boolean {
  const { name, kind, isForCode, written } = entry;
  if (isChoice(entry)) return !isSeriousChoice(entry);
  if (kind === 'password' || isForCode || isCodeName(name)) return false;
  // Such as an amount or a date.
  const hasWords = /\p{L}{2}|(?:\p{L}\P{L}*){4}/u.test(written);
  return isPlace(name, written) || ((!hasWords || isLookup) && !namesSomebody(written));
}

async function findDeed(
  turn: Turn,
  press: Press | undefined,
  entries: Entry[],
  isLookup: boolean,
): Promise<Deed> {
  if (press && isSerious(press)) return 'write';
  const isSearch = entries.every((one) => one.isSearch && !isCodeName(one.name));
  if (isSearch && (!press || press.form?.isSearch)) return 'search';
  if (!entries.every((one) => isAnonymous(one, isLookup))) return 'write';
  const texts = entries.filter(
    ({ name, kind, written }) => kind !== 'list' && kind !== 'tick' && !isPlace(name, written),
  );
  const values = texts.map(({ written }) => written);
  return (await hasGivenCode(turn, values)) ? 'write' : 'press';
}

function formatQuestion(pressed: FoundElement | undefined, label: string): string {
  if (!pressed) return 'Fill this in on {site}?';
  return label
    ? 'Fill this in on {site} and press “{label}”?'
    : 'Fill this in on {site} and press a button without words?';
}

/** A word such as "!w" would send the question to another site. */
function asksSearchEngine(receivers: string[], fields: FormField[]): boolean {
  const query = new URLSearchParams(fields.map(([, value]) => ['q', value])).toString();
  return (
    receivers.some((url) => isSearchEngine(url.replace(/\?.*|#.*|$/, `?${query}`))) &&
    new Set(receivers.map(getSite)).size === 1
  );
}

/** Whether a value ticks something. The words of a radio button choose it, too. */
export const isOn = (value: string): boolean => !/^(?:off|false|no)?$/i.test(value);

const NO_BUTTON =
  'Nothing was done: a switch, tick or list is filled in as a field. Only a button is pressed afterwards, or Enter in a text field.';

/** Reads what it means to fill in some fields, and then to press something. */
export async function readForm(turn: Turn, tab: Tab, form: FormTargets): Promise<PageStep> {
  const { isEnter, pressed } = form;
  if (pressed && form.fields.length === 0) return readClick(turn, tab, pressed);
  const presses: Press[] = [];
  for (const { target } of form.fields) presses.push(await readPress(target, true));
  const entries = presses.map((one, index) => toEntry(one, form.fields[index]?.value));
  // A group of radio buttons keeps what was chosen before.
  const changed = entries.filter(({ option, written }) => !option || isOn(written));
  const fields = changed.map(({ name, kind, option, written, shown }): FormField => {
    const isSecret = kind === 'password' && canBePassword(written);
    const state = isOn(written) ? 'on' : 'off';
    return [name, isSecret ? '••••' : option || (kind === 'tick' ? state : shown)];
  });
  const tooLong = entries.find(
    ({ maxLength, written }) => maxLength >= 0 && written.length > maxLength,
  );
  if (tooLong) throw new Error(`“${tooLong.name}” takes at most ${tooLong.maxLength} characters.`);
  const button = pressed && !isEnter ? await readButtonPress(pressed) : undefined;
  // It would change once more what a card says of it.
  if (button?.state || (isEnter && /^(?:list|tick)$/.test(entries[0]?.kind ?? '')))
    throw new Error(NO_BUTTON);
  const press = isEnter ? presses[0] : button;
  // Enter presses the first button of a form.
  const label = isEnter ? press?.labels[0] || 'Enter' : (press?.label ?? '');
  const isLookup =
    entries.every(({ isQuestion }) => isQuestion) && (!press || press.form?.isQuestion === true);
  const sentLogin =
    press &&
    pressed &&
    (await findSentLogin(turn, tab, press, { element: pressed.target, written: fields }));
  const completed = press && findCompleted(turn, tab, press);
  const receivers = listReceivers(tab, press ? [...presses, press] : presses);
  const length = entries.reduce((sum, { written }) => sum + written.length, 0);
  const findOwnDeed = async () => (sentLogin ? 'login' : findDeed(turn, press, entries, isLookup));
  const deed = completed ? 'serious' : await findOwnDeed();
  const onlyOpens = deed === 'search' && (!press || press.form?.isSubmitted === true);
  // "Enter" says nothing about its field, which may also take what the page suggests.
  const about = changed.flatMap((entry, index) =>
    isChoice(entry) ? [String(fields[index])] : isEnter ? [entry.name] : [],
  );
  return {
    deed,
    wish: describeWish(tab, press ?? (presses[0] as Press), label),
    completed,
    sentLogin,
    receivers,
    length: asksSearchEngine(receivers, fields) ? 0 : length,
    text: formatQuestion(pressed, label),
    values: { label },
    words: button?.words,
    fields,
    hasPassword: fields.some(isHidden),
    sent: [...fields, ...((press?.form?.isSubmitted && press.form.fields) || [])],
    replaced: changed.map(({ replaced }) => replaced),
    presses,
    isLookup: isLookup && !(press && isSerious(press)),
    about,
    isPress: pressed !== undefined || entries.some(isChoice),
    onlyOpens,
    name: isEnter || !pressed ? (fields[0]?.[0] ?? '') : label,
    elements: [...form.fields, ...(pressed && !isEnter ? [pressed] : [])].map((one) => one.target),
    readDetails: async (): Promise<Details> => {
      const ids = changed.map(({ id }) => id);
      return pressed && press
        ? readPressDetails(pressed.target, press, ids)
        : describePlace(presses[0] as Press);
    },
  };
}

export async function readChoice(tab: Tab, { ref, option }: Fields): Promise<PageStep> {
  const { target } = await tab.findElement(ref);
  const press = await readPress(target, true);
  const entry = toEntry(press, String(option));
  const { name, written, shown } = entry;
  return {
    deed: isSeriousOption(written) ? 'serious' : 'press',
    receivers: listReceivers(tab, [press]),
    length: 1,
    text: 'Choose “{option}” for “{field}” on {site}?',
    values: { label: shown, option: shown, field: name },
    replaced: [entry.replaced],
    isPress: true,
    wish: describeWish(tab, press, shown),
    name,
    elements: [target],
    readDetails: async () => describePlace(press),
  };
}
