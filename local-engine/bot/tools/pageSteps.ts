import type { Frame, Locator } from 'playwright-core';
import { scaleTimeout } from '../../base/scaleTimeout';
import { isSearchEngine } from '../../integrations/browser/addressText';
import { getDialogText } from '../../integrations/browser/browserEvents';
import { canBePassword } from '../../integrations/browser/canBePassword';
import { isCodeName, isPlace, namesSomebody } from '../../integrations/browser/codes';
import { evaluateIsolated } from '../../integrations/browser/evaluateIsolated';
import type { Press } from '../../integrations/browser/page/describePress';
import type { FormField } from '../../integrations/browser/page/fields';
import {
  isSerious,
  mayOrder,
  readFileReceivers,
  readPress,
} from '../../integrations/browser/press';
import { readPrices } from '../../integrations/browser/prices';
import { withoutChanges } from '../../integrations/browser/seenElements';
import {
  isAmbiguousLabel,
  isForSignIn,
  isOrderLabel,
  isReadLanguage,
  isSensitiveLabel,
  isSignInLabel,
} from '../../integrations/browser/sensitiveLabels';
import { getSite } from '../../integrations/browser/site';
import type { FoundElement, Tab } from '../../integrations/browser/tab';
import type { Turn } from '../turn/turn';
import { isAlreadyAgreed } from './agreedQuestion';
import type { Details, PageStep } from './browserApprovals';
import type { Deed } from './browserRules';
import { requireNamedFile } from './namedFile';

type Fields = Record<string, unknown>;

/** How long a frame may need to say whether it has the focus. */
const FOCUS_TIMEOUT_MS = scaleTimeout(1000);

/** A step that only looks at the page. */
export const look = async (tab: Tab): Promise<PageStep> => ({
  deed: 'read',
  receivers: [tab.url],
  text: '',
});

/** Whether the page or frame with an element is there to sign in. */
function isInSignIn({ title, url }: Tab, { labels, headings, receivers }: Press): boolean {
  const frame = receivers.at(-1) ?? url;
  const address = URL.parse(url)?.origin === URL.parse(frame)?.origin ? url : frame;
  return isForSignIn(address, [title, ...labels, ...headings]);
}

/** "Delete your account" may ask for a login too. */
const confirmsDeed = ({ headings }: Press): boolean =>
  headings.some((heading) => isSensitiveLabel(heading, 'link'));

/**
 * Whether a press only sends a saved login to its site. Lending it was the yes for that. A page that
 * asks for the password or a code alone may want a yes to something else.
 */
function isSigningIn(tab: Tab, press: Press, written: FormField[]): boolean {
  const { filledLogin: login } = tab;
  const { labels, form, receivers } = press;
  const isPassword = ([, value]: FormField) => value === '••••';
  // Some pages have a field for each digit of a code.
  const isLent = ([, value]: FormField) =>
    login?.texts.some((text) => text === value || (/^\d$/.test(value) && text.includes(value)));
  const fields = form?.fields.filter((_, index) => !form.defaults.includes(form.ids[index] ?? ''));
  const hasName = fields?.some(([, value]) => value === login?.texts[0]);
  const isNext = (hasName || tab.isSigningIn) && isInSignIn(tab, press);
  return (
    fields !== undefined &&
    fields.length > 0 &&
    fields.every((field) => isPassword(field) || isLent(field)) &&
    ((hasName && fields.some(isPassword)) || isNext) &&
    // With a second one, the form changes the password.
    fields.filter(isPassword).length <= 1 &&
    written.every(isLent) &&
    labels.some(isSignInLabel) &&
    !confirmsDeed(press) &&
    receivers.every((url) => new URL(url).origin === login?.origin)
  );
}

/** What the card says about the place of an element, and what must stay the same there. */
const describePlace = ({ place: { text, pictures } }: Press) => ({
  lines: text ? [text.length > 1000 ? `${text.slice(0, 500)} … ${text.slice(-500)}` : text] : [],
  compared: [],
  place: [withoutChanges(text), ...pictures].join(' '),
});

const simplify = (text: string): string => text.replace(/[^\p{L}\p{N}]/gu, '');

/** Reads what a card says about a press: its place, prices and the rest of its form. */
async function readPressDetails(
  target: Locator,
  press: Press,
  writtenIds: string[] = [],
): Promise<Details> {
  const { labels, form, state } = press;
  const prices = await readPrices(target, mayOrder(press));
  const others = (form?.fields ?? []).filter(
    (_, index) => !writtenIds.includes(form?.ids[index] ?? ''),
  );
  const { lines, place } = describePlace(press);
  const read = simplify(lines.join());
  // Most prices of a page are those of other things.
  const { lines: named, compared } = labels.some(isOrderLabel) ? prices : prices.totals;
  return {
    lines: [...lines, ...named.filter((line) => !read.includes(simplify(line)))],
    filledIn: state ? [...others, [press.label, state]] : others,
    place,
    compared: [press.headings, compared, others, state],
    hasText: form?.hasText === true,
    isSearch: form?.isSearch === true,
    isUnclear: !isReadLanguage(press.language) || labels.some(isAmbiguousLabel),
    isBuying: labels.some(isOrderLabel) || (prices.hasOwnTotal && !form?.isSearch),
  };
}

/** A page without an address of its own has the name of the one that has opened it. */
function listReceivers({ url }: Tab, presses: Pick<Press, 'receivers'>[]): string[] {
  const all = [url, ...presses.flatMap(({ receivers }) => receivers)];
  const named = all.filter((one) => /^https?:/.test(one));
  return [...new Set(named.length > 0 ? named : all)];
}

/**
 * Reads what a click does. The words of a button are also those that the bot has read, because the
 * page can have drawn them around it.
 */
async function readButtonPress({ target, now: { role, name } }: FoundElement): Promise<Press> {
  const press = await readPress(target);
  const isButton = /^(?:button|link|menuitem)$/.test(role) && name !== '';
  const labels = isButton ? [...new Set([name, ...press.labels])] : press.labels;
  const isTick = /^(?:checkbox|radio|switch)$/.test(role);
  // "✕" says less than "Delete photo", which stands behind it, and "5" less than "5 January".
  const label = [...(isTick ? [name] : []), ...labels].find((one) => /\p{L}{2}/u.test(one));
  return { ...press, labels, label: label || press.label || (labels[0] ?? '') };
}

export async function readClick(
  { threadId }: Turn,
  tab: Tab,
  element: FoundElement,
): Promise<PageStep> {
  const press = await readButtonPress(element);
  const { label, link, question } = press;
  const getDeed = (): Deed => {
    if (question && isAgreedQuestion(tab, threadId, `${question} ${label}`)) return 'repeat';
    if (isSerious(press)) return 'serious';
    if (link) return 'read';
    return isSigningIn(tab, press, []) ? 'login' : 'press';
  };
  return {
    deed: getDeed(),
    receivers: listReceivers(tab, [press]),
    length: 1,
    text: 'Press “{label}” on {site}?',
    values: { label },
    isPress: true,
    link,
    name: label,
    readDetails: () => readPressDetails(element.target, press),
  };
}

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

/** Whether an option does something as soon as it is chosen. "Buy" and "Rent" only filter homes. */
const isSeriousOption = (option: string): boolean =>
  isSensitiveLabel(option, 'link') && !isOrderLabel(option);

/** Whether a list or a tick does such a thing. */
const isSeriousChoice = (field: Press['typedField'], value = ''): boolean =>
  field?.kind === 'tick'
    ? isSensitiveLabel(field.name, 'button')
    : field?.kind === 'list' && isSeriousOption(value);

/** Whether a site cannot know by a value who comes: it chooses something, or asks for offers. */
function isAnonymous(
  field: Press['typedField'],
  { value, isLookup }: { value: string; isLookup: boolean },
): boolean {
  const { name = '', kind, isForCode } = field ?? {};
  if (kind === 'list' || kind === 'tick') return !isSeriousChoice(field, value);
  if (kind === 'password' || isForCode || isCodeName(name)) return false;
  const isAmount = /^\d+(?:[.,]\d{1,2})?$/.test(value);
  return isPlace(name, value) || ((isAmount || isLookup) && !namesSomebody(value));
}

/** Reads what it means to fill in some fields, and then to press something. */
export async function readForm(turn: Turn, tab: Tab, form: FormTargets): Promise<PageStep> {
  const { isEnter, pressed } = form;
  if (pressed && form.fields.length === 0) return readClick(turn, tab, pressed);
  const presses: Press[] = [];
  const written: FormField[] = [];
  for (const field of form.fields) {
    const press = await readPress(field.target, true);
    const { name = '', kind, option } = press.typedField ?? {};
    const isHidden = kind === 'password' && canBePassword(field.value);
    presses.push(press);
    written.push([name, isHidden ? '••••' : option || field.value]);
  }
  const press = pressed && (isEnter ? presses[0] : await readButtonPress(pressed));
  const label = isEnter ? 'Enter' : (press?.label ?? '');
  const isLookup =
    presses.every(({ typedField }) => typedField?.isQuestion) &&
    (!press || press.form?.isQuestion === true);
  const getDeed = (): Deed => {
    if (press && isSigningIn(tab, press, written)) return 'login';
    if (press && isSerious(press)) return 'write';
    const isSearch =
      presses.every(({ typedField }) => typedField?.isSearch) &&
      !written.some(([name]) => isCodeName(name));
    if (isSearch && (!press || press.form?.isSearch)) return 'search';
    return presses.every(({ typedField }, index) =>
      isAnonymous(typedField, { value: form.fields[index]?.value ?? '', isLookup }),
    )
      ? 'press'
      : 'write';
  };
  const receivers = listReceivers(tab, press ? [...presses, press] : presses);
  // A word such as "!w" would send the question to another site.
  const query = new URLSearchParams(written.map(([, value]) => ['q', value])).toString();
  const asksSearchEngine =
    receivers.some((url) => isSearchEngine(url.replace(/\?.*|#.*|$/, `?${query}`))) &&
    new Set(receivers.map(getSite)).size === 1;
  const writtenIds = presses.map(({ typedField }) => typedField?.id ?? '');
  return {
    deed: getDeed(),
    receivers,
    length: asksSearchEngine ? 0 : form.fields.reduce((sum, { value }) => sum + value.length, 0),
    text: pressed ? 'Fill this in on {site} and press “{label}”?' : 'Fill this in on {site}?',
    values: { label },
    fields: written,
    isLookup: isLookup && !(press && isSerious(press)),
    isPress:
      pressed !== undefined ||
      presses.some(({ typedField }, index) =>
        isSeriousChoice(typedField, form.fields[index]?.value),
      ),
    name: isEnter || !pressed ? (written[0]?.[0] ?? '') : label,
    ...(press && { readDetails: () => readPressDetails(pressed.target, press, writtenIds) }),
  };
}

export async function readChoice(tab: Tab, { ref, option }: Fields): Promise<PageStep> {
  const { target } = await tab.findElement(ref);
  const press = await readPress(target, true);
  const field = press.typedField?.name ?? '';
  return {
    deed: isSeriousOption(String(option)) ? 'serious' : 'press',
    receivers: listReceivers(tab, [press]),
    length: 1,
    text: 'Choose “{option}” for “{field}” on {site}?',
    values: { label: String(option), option: String(option), field },
    isPress: true,
    name: field,
    readDetails: async () => describePlace(press),
  };
}

/**
 * Reads what it means to fill in a one-time code. Many pages send it themselves with its last digit,
 * and it may confirm something else than who signs in.
 */
export async function readCodeStep(tab: Tab, target: Locator): Promise<PageStep> {
  const press = await readPress(target, true);
  const name = press.typedField?.name ?? '';
  return {
    deed: tab.isSigningIn && isInSignIn(tab, press) && !confirmsDeed(press) ? 'login' : 'write',
    receivers: listReceivers(tab, [press]),
    text: 'Fill this in on {site}?',
    fields: [[name, '••••']],
    isPress: true,
    name,
    readDetails: async () => describePlace(press),
  };
}

const isFocused = ({ ownerDocument }: Element): boolean => ownerDocument.hasFocus();

/** Returns the frame that gets the keys, and the element in it that has the focus, if any. */
async function findFocus({ page }: Tab): Promise<{ frame: Frame; element?: Locator }> {
  for (const frame of page.frames().toReversed()) {
    const root = frame.locator(':root');
    const options = { timeout: FOCUS_TIMEOUT_MS };
    const hasFocus = evaluateIsolated(root, isFocused, null, options);
    if (!(await hasFocus.catch(() => false))) continue;
    const element = frame.locator(':focus').last();
    return (await element.count()) > 0 ? { frame, element } : { frame };
  }
  return { frame: page.mainFrame() };
}

/** Only the element that has the focus knows what a key does, else the scripts of its frame. */
export async function readKey(tab: Tab, { key }: Fields): Promise<PageStep> {
  const { frame, element } = await findFocus(tab);
  const press = element && (await readPress(element, true));
  const name = press?.typedField?.name || press?.label;
  return {
    deed: 'press',
    receivers: listReceivers(tab, [press ?? { receivers: [frame.url()] }]),
    length: 1,
    text: 'Press “{label}” on {site}?',
    values: { label: String(key) },
    isPress: true,
    name: String(key),
    readDetails: async () => ({ lines: name ? [name] : [] }),
  };
}

export async function readUpload(turn: Turn, tab: Tab, { file }: Fields): Promise<PageStep> {
  if (!tab.fileField) throw new Error('The page does not ask for a file.');
  const { id } = requireNamedFile(turn, String(file ?? ''));
  return {
    deed: 'file',
    receivers: [...new Set([tab.url, ...(await readFileReceivers(tab.fileField))])],
    text: 'Give the file “{file}” to {site}?',
    values: { file: String(file) },
    name: String(file),
    // Another file can get the same name.
    readDetails: async () => ({ lines: [], compared: id }),
  };
}

/** Whether a page only asks once more about what the user has just agreed to. */
const isAgreedQuestion = ({ agreed }: Tab, threadId: string, question: string): boolean =>
  agreed?.isDone === true && agreed.threadId === threadId && isAlreadyAgreed(question, agreed.text);

export async function readAnswer(
  { threadId }: Turn,
  tab: Tab,
  { accept, text }: Fields,
): Promise<PageStep> {
  const { dialog } = tab;
  if (!dialog) throw new Error('The page is not asking anything.');
  if (dialog.type() === 'beforeunload') return look(tab);
  const question = dialog.message();
  const common = {
    // A page that asks while it loads has no address in the list of tabs yet.
    receivers: listReceivers(tab, [{ receivers: [tab.page.url()] }]),
    text:
      accept === true ? 'Say yes to a question from {site}?' : 'Say no to a question from {site}?',
    isPress: true,
    readDetails: async () => ({ lines: [getDialogText(dialog)] }),
  };
  if (text) return { ...common, deed: 'write', fields: [['', String(text)]] };
  if (isAgreedQuestion(tab, threadId, question)) return { ...common, deed: 'repeat' };
  const isMore = accept === true && isSensitiveLabel(question, 'button');
  return { ...common, deed: isMore ? 'serious' : 'press', length: 1, values: { label: question } };
}
