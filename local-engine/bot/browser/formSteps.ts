import type { Locator } from 'playwright-core';
import { isSearchEngine } from '../../integrations/browser/addressText';
import { canBePassword } from '../../integrations/browser/canBePassword';
import { isCodeName, isPlace, namesSomebody } from '../../integrations/browser/codes';
import type { Press } from '../../integrations/browser/page/describePress';
import type { FormField } from '../../integrations/browser/page/fields';
import { isSerious, readPress } from '../../integrations/browser/press';
import {
  isAmbiguousLabel,
  isOrderLabel,
  isSensitiveLabel,
} from '../../integrations/browser/sensitiveLabels';
import { getSite } from '../../integrations/browser/site';
import type { FoundElement, Tab } from '../../integrations/browser/tab';
import type { Turn } from '../turn/turn';
import type { Details, PageStep } from './browserApprovals';
import type { Deed } from './browserRules';
import { readButtonPress, readClick } from './clickSteps';
import { describePlace, listReceivers, readPressDetails } from './pressDetails';
import { findLoginPart } from './signInSteps';

type Fields = Record<string, unknown>;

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

/** Returns a choice that may let others in, such as "Anyone with the link", else an empty text. */
function readUnclearChoice(field: Press['typedField'], value = ''): string {
  const { name = '', kind = 'text', option } = field ?? {};
  const texts = [name, option || value];
  const isChoice = kind === 'list' || kind === 'tick';
  return isChoice && texts.some(isAmbiguousLabel) ? texts.join(': ') : '';
}

/** Whether a site cannot know by a value who comes: it chooses something, or asks for offers. */
function isAnonymous(
  field: Press['typedField'],
  { value, isLookup }: { value: string; isLookup: boolean },
): boolean {
  const { name = '', kind, isForCode } = field ?? {};
  if (kind === 'list' || kind === 'tick') return !isSeriousChoice(field, value);
  if (kind === 'password' || isForCode || isCodeName(name)) return false;
  // Such as an amount or a date.
  const hasWords = /\p{L}{2}/u.test(value);
  return isPlace(name, value) || ((!hasWords || isLookup) && !namesSomebody(value));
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
  // Enter presses the first button of a form.
  const label = isEnter ? press?.labels[0] || 'Enter' : (press?.label ?? '');
  const isLookup =
    presses.every(({ typedField }) => typedField?.isQuestion) &&
    (!press || press.form?.isQuestion === true);
  const loginPart = press && findLoginPart(tab, press, written);
  const getDeed = (): Deed => {
    if (loginPart) return 'login';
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
  const getQuestion = (): string => {
    if (!pressed) return 'Fill this in on {site}?';
    return label
      ? 'Fill this in on {site} and press “{label}”?'
      : 'Fill this in on {site} and press a button without words?';
  };
  const receivers = listReceivers(tab, press ? [...presses, press] : presses);
  // A word such as "!w" would send the question to another site.
  const query = new URLSearchParams(written.map(([, value]) => ['q', value])).toString();
  const asksSearchEngine =
    receivers.some((url) => isSearchEngine(url.replace(/\?.*|#.*|$/, `?${query}`))) &&
    new Set(receivers.map(getSite)).size === 1;
  const question = presses
    .map(({ typedField }, index) => readUnclearChoice(typedField, form.fields[index]?.value))
    .filter(Boolean)
    .join(', ');
  const writtenIds = presses.map(({ typedField }) => typedField?.id ?? '');
  return {
    deed: getDeed(),
    loginPart,
    receivers,
    length: asksSearchEngine ? 0 : form.fields.reduce((sum, { value }) => sum + value.length, 0),
    text: getQuestion(),
    values: { label },
    fields: written,
    isLookup: isLookup && !(press && isSerious(press)),
    question,
    isPress:
      pressed !== undefined ||
      question !== '' ||
      presses.some(({ typedField }, index) =>
        isSeriousChoice(typedField, form.fields[index]?.value),
      ),
    name: isEnter || !pressed ? (written[0]?.[0] ?? '') : label,
    readDetails: async () => {
      const details: Details = press
        ? await readPressDetails(pressed.target, press, writtenIds)
        : describePlace(presses[0] as Press);
      return { ...details, isUnclear: details.isUnclear === true || question !== '' };
    },
  };
}

export async function readChoice(tab: Tab, { ref, option }: Fields): Promise<PageStep> {
  const { target } = await tab.findElement(ref);
  const press = await readPress(target, true);
  const field = press.typedField?.name ?? '';
  const question = readUnclearChoice(press.typedField, String(option));
  return {
    deed: isSeriousOption(String(option)) ? 'serious' : 'press',
    receivers: listReceivers(tab, [press]),
    length: 1,
    text: 'Choose “{option}” for “{field}” on {site}?',
    values: { label: String(option), option: String(option), field },
    question,
    isPress: true,
    name: field,
    readDetails: async () => ({ ...describePlace(press), isUnclear: question !== '' }),
  };
}
