import type { Locator } from 'playwright-core';
import type { TextLine } from '../../base/texts/translatableText';
import { isSearchEngine } from '../../integrations/browser/addressText';
import { getDialogText } from '../../integrations/browser/browserEvents';
import {
  canBePassword,
  type FormField,
  isSerious,
  mayOrder,
  type Press,
  readFileReceivers,
  readPress,
} from '../../integrations/browser/press';
import { readPrices } from '../../integrations/browser/prices';
import { isCode, isCodeName } from '../../integrations/browser/secretAddress';
import type { SeenElement } from '../../integrations/browser/seenElements';
import {
  isOrderLabel,
  isSensitiveLabel,
  isSignInLabel,
} from '../../integrations/browser/sensitiveLabels';
import { getSite } from '../../integrations/browser/site';
import type { Tab } from '../../integrations/browser/tab';
import type { Turn } from '../turn/turn';
import type { Details, PageStep } from './browserApprovals';
import type { Deed } from './browserRules';

type Fields = Record<string, unknown>;

/** A step that only looks at the page. */
export const look = async (tab: Tab): Promise<PageStep> => ({
  deed: 'read',
  receivers: [tab.url],
  text: '',
});

/** Whether a press only sends a saved login to its site. Lending it was the yes for that. */
function isSigningIn({ filledLogin: login }: Tab, press: Press, written: FormField[]): boolean {
  const { labels, headings, form, receivers } = press;
  const isPassword = ([, value]: FormField) => value === '••••';
  const isLent = ([, value]: FormField) => login?.texts.includes(value);
  const fields = form?.fields.filter((_, index) => !form.defaults.includes(form.ids[index] ?? ''));
  return (
    fields !== undefined &&
    fields.length > 0 &&
    fields.every((field) => isPassword(field) || isLent(field)) &&
    // With a second one, the form changes the password.
    fields.filter(isPassword).length <= 1 &&
    written.every(isLent) &&
    labels.some(isSignInLabel) &&
    // "Delete your account" may ask for the password too.
    !headings.some((heading) => isSensitiveLabel(heading, 'link')) &&
    receivers.every((url) => new URL(url).origin === login?.origin)
  );
}

interface PressedElement {
  target: Locator;
  press: Press;
  /** The words around it, as the bot has read them. */
  seen: SeenElement | undefined;
  /** The ids of the fields that the bot fills in. */
  writtenIds?: string[];
}

/** Reads what a card says about a press: the entry of its list, prices and the rest of its form. */
async function readPressDetails({
  target,
  press,
  seen,
  writtenIds = [],
}: PressedElement): Promise<Details> {
  const { labels, form } = press;
  const prices = await readPrices(target, mayOrder(press));
  const others = (form?.fields ?? []).filter(
    (_, index) => !writtenIds.includes(form?.ids[index] ?? ''),
  );
  const lines: TextLine[] = [...(seen?.isEntry ? [seen.around] : []), ...prices.lines];
  return {
    lines,
    filledIn: others,
    compared: [press.headings, seen?.around, prices.compared, others],
    isBuying: labels.some(isOrderLabel) || (prices.hasOwnTotal && !form?.isSearch),
  };
}

/** A page without an address of its own has the name of the one that has opened it. */
function listReceivers({ url }: Tab, presses: Press[]): string[] {
  const all = [url, ...presses.flatMap(({ receivers }) => receivers)];
  const named = all.filter((one) => /^https?:/.test(one));
  return [...new Set(named.length > 0 ? named : all)];
}

export async function readClick(tab: Tab, ref: unknown, target: Locator): Promise<PageStep> {
  const press = await readPress(target);
  const { label, link } = press;
  const getDeed = (): Deed => {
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
    name: label,
    readDetails: () => readPressDetails({ target, press, seen: tab.seen.get(String(ref)) }),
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
  pressed: Locator | undefined;
  isEnter: boolean;
  seen: SeenElement | undefined;
}

export async function findForm(tab: Tab, { fields, press }: FormInput): Promise<FormTargets> {
  const found: FormTargets['fields'] = [];
  for (const { ref, value } of fields) found.push({ target: await tab.findElement(ref), value });
  const isEnter = press === 'Enter';
  const pressedRef = isEnter ? fields[0]?.ref : press;
  return {
    fields: found,
    pressed: isEnter ? found[0]?.target : (press && (await tab.findElement(press))) || undefined,
    isEnter,
    seen: tab.seen.get(pressedRef ?? ''),
  };
}

/** Such as `XKWPLM`, by which an airline finds a booking, whatever its page calls it. */
const isBookingCode = (value: string): boolean => /^(?=.*[A-Z])[A-Z\d]{6,8}$/.test(value);

/** Whether an option does something as soon as it is chosen. "Buy" and "Rent" only filter homes. */
const isSeriousOption = (option: string): boolean =>
  isSensitiveLabel(option, 'link') && !isOrderLabel(option);

/** Reads what it means to fill in some fields, and then to press something. */
export async function readForm(tab: Tab, form: FormTargets): Promise<PageStep> {
  const { isEnter, pressed: target, seen } = form;
  const presses: Press[] = [];
  const written: FormField[] = [];
  for (const field of form.fields) {
    const press = await readPress(field.target, true);
    const { name = '', kind, option } = press.typedField ?? {};
    const isHidden = kind === 'password' && canBePassword(field.value);
    presses.push(press);
    written.push([name, isHidden ? '••••' : option || field.value]);
  }
  const press = target && (isEnter ? presses[0] : await readPress(target));
  const label = isEnter ? 'Enter' : (press?.label ?? '');
  const getDeed = (): Deed => {
    if (press && isSigningIn(tab, press, written)) return 'login';
    if (press && isSerious(press)) return written.length > 0 ? 'write' : 'serious';
    const isSearch =
      presses.every(({ typedField }) => typedField?.isSearch) &&
      !written.some(([name]) => isCodeName(name));
    if (isSearch && (!press || press.form?.isSearch)) return 'search';
    // A quantity is a choice, like one of a list.
    const isChoice = form.fields.every(({ value }) => /^\d{1,2}$/.test(value));
    const isQuestion =
      presses.every(({ typedField }) => typedField?.isQuestion) &&
      (!press || press.form?.isQuestion) &&
      !written.some(([name, value]) => isCode(name, value) || isBookingCode(value));
    return isChoice || isQuestion ? 'press' : 'write';
  };
  const getText = () => {
    if (written.length === 0) return 'Press “{label}” on {site}?';
    return target ? 'Fill this in on {site} and press “{label}”?' : 'Fill this in on {site}?';
  };
  const receivers = listReceivers(tab, press ? [...presses, press] : presses);
  const asksSearchEngine =
    receivers.some(isSearchEngine) && new Set(receivers.map(getSite)).size === 1;
  const writtenIds = presses.map(({ typedField }) => typedField?.id ?? '');
  return {
    deed: getDeed(),
    receivers,
    length: asksSearchEngine ? 0 : written.reduce((sum, [, value]) => sum + value.length, 0),
    text: getText(),
    values: { label },
    fields: written,
    isPress:
      target !== undefined ||
      presses.some(
        ({ typedField }, index) =>
          typedField?.kind === 'list' && isSeriousOption(form.fields[index]?.value ?? ''),
      ),
    name: isEnter || !target ? (written[0]?.[0] ?? '') : label,
    ...(press && { readDetails: () => readPressDetails({ target, press, seen, writtenIds }) }),
  };
}

export async function readChoice(tab: Tab, { ref, option }: Fields): Promise<PageStep> {
  const press = await readPress(await tab.findElement(ref), true);
  const field = press.typedField?.name ?? '';
  const around = tab.seen.get(String(ref))?.around;
  return {
    deed: isSeriousOption(String(option)) ? 'serious' : 'press',
    receivers: listReceivers(tab, [press]),
    length: 1,
    text: 'Choose “{option}” for “{field}” on {site}?',
    values: { label: String(option), option: String(option), field },
    isPress: true,
    name: field,
    readDetails: async () => ({ lines: [], compared: around }),
  };
}

async function findFocused({ page }: Tab): Promise<Locator | undefined> {
  for (const frame of page.frames().toReversed()) {
    const focused = frame.locator(':focus').last();
    if ((await focused.count().catch(() => 0)) > 0) return focused;
  }
  return undefined;
}

/** Only the element that has the focus knows what a key does. */
export async function readKey(tab: Tab, { key }: Fields): Promise<PageStep> {
  const focused = await findFocused(tab);
  const press = focused && (await readPress(focused, true));
  const name = press?.typedField?.name || press?.label;
  return {
    deed: 'press',
    receivers: listReceivers(tab, press ? [press] : []),
    length: 1,
    text: 'Press “{label}” on {site}?',
    values: { label: String(key) },
    isPress: true,
    name: String(key),
    readDetails: async () => ({ lines: name ? [name] : [] }),
  };
}

export async function readUpload(tab: Tab, { file }: Fields): Promise<PageStep> {
  if (!tab.fileField) throw new Error('The page does not ask for a file.');
  return {
    deed: 'file',
    receivers: [...new Set([tab.url, ...(await readFileReceivers(tab.fileField))])],
    text: 'Give the file “{file}” to {site}?',
    values: { file: String(file) },
    name: String(file),
  };
}

/** A question that follows from an agreed press needs no second yes, unless it is about more. */
function isAgreedQuestion({ agreed }: Tab, threadId: string, question: string): boolean {
  if (agreed?.threadId !== threadId || /\p{Sc}/u.test(question)) return false;
  return !isSensitiveLabel(question, 'button') || isSensitiveLabel(agreed.label, 'button');
}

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
    receivers: [tab.url],
    text:
      accept === true ? 'Say yes to a question from {site}?' : 'Say no to a question from {site}?',
    isPress: true,
    readDetails: async () => ({ lines: [getDialogText(dialog)] }),
  };
  if (text) return { ...common, deed: 'write', fields: [['', String(text)]] };
  if (isAgreedQuestion(tab, threadId, question)) return { ...common, deed: 'read' };
  const isMore = accept === true && isSensitiveLabel(question, 'button');
  return { ...common, deed: isMore ? 'serious' : 'press', length: 1, values: { label: question } };
}
