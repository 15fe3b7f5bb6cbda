import type { Frame } from 'playwright-core';
import { shortenText } from '../../../src/engine/shortenText';
import type { Press } from '../../integrations/browser/page/describePress';
import type { FormField } from '../../integrations/browser/page/fields';
import { readPress } from '../../integrations/browser/press';
import { findFieldPlace } from '../../integrations/browser/secretFields';
import {
  isSignInAddress,
  isSignInHeading,
  isSignInLabel,
  leadsToSignIn,
  saysSignIn,
} from '../../integrations/browser/sensitiveLabels';
import {
  type FreePress,
  type LoginPart,
  loginParts,
  type PressedElement,
  type Tab,
} from '../../integrations/browser/tab';
import type { Turn } from '../turn/turn';
import { isUserKnown, type PageStep } from './browserApprovals';
import { describePlace, listReceivers } from './pressDetails';
import { readDetails } from './samePlace';

/** Returns the address of the page or frame with an element. */
function getAddress({ url }: Tab, { receivers }: Press): string {
  const frame = receivers.at(-1) ?? url;
  return URL.parse(url)?.origin === URL.parse(frame)?.origin ? url : frame;
}

/**
 * Whether the page is there to sign in. "Delete your account" and "Join the team" ask for a login too, and so
 * do the settings for a second step.
 */
function saysOnlySignIn(tab: Tab, press: Press): boolean {
  const address = new URL(getAddress(tab, press));
  const isForCode = tab.sentLoginPart === 'password';
  return press.headings.every((heading) => isSignInHeading(heading, address, isForCode));
}

/** Whether the page or frame with an element is there to sign in, and not to confirm something. */
const isInSignIn = (tab: Tab, press: Press): boolean =>
  saysOnlySignIn(tab, press) &&
  (isSignInAddress(getAddress(tab, press)) ||
    [tab.title, ...press.labels, ...press.headings].some(saysSignIn));

/** Whether a press can sign in, by a login or through another site. */
export const canSignIn = (tab: Tab, press: Press): boolean =>
  press.labels.some(saysSignIn) ||
  (press.link
    ? leadsToSignIn(press.link)
    : isSignInAddress(getAddress(tab, press)) || [tab.title, ...press.headings].some(saysSignIn));

/** Whether an element stood in the page before the bot has pressed anything there. */
function hasStood(tab: Tab, before: FreePress, { ref, now }: PressedElement): boolean {
  if (ref === undefined) return true;
  if (tab.documentId === before.documentId) return before.elements.has(ref);
  // The page was only loaded again, for example because its cookies were accepted.
  return (
    tab.url === before.url &&
    [...before.elements.values()].some(({ role, name }) => role === now.role && name === now.name)
  );
}

/**
 * Returns what was pressed before a page has asked to sign in, if this press may do so. A site then often
 * completes it, as with "Follow", in the name of the user.
 */
export function findCompleted(tab: Tab, press: Press, pressed: PressedElement): string | undefined {
  const { freePress } = tab;
  return freePress && canSignIn(tab, press) && !hasStood(tab, freePress, pressed)
    ? freePress.text
    : undefined;
}

/** How much a card says of what was pressed before, such as whom the bot wanted to follow. */
const MAX_PRESSED = 200;

/** Call it before a press to which nobody has agreed. */
export async function noteFreePress(tab: Tab, step: PageStep): Promise<void> {
  if (step.deed !== 'press' || !step.isPress || step.onlyOpens || step.canSignIn) return;
  const { url, documentId, seen: elements, title } = tab;
  const { lines, around = [] } = await readDetails(step);
  // A page without a title has its address as one.
  const name = url.includes(title) ? '' : title;
  const texts = [tab.pressed, name, ...around, ...lines.filter((one) => typeof one === 'string')];
  const text = shortenText([...new Set(texts)].filter(Boolean).join(' – '), MAX_PRESSED);
  tab.freePress = { ...(tab.freePress ?? { url, documentId, elements }), text };
}

/** Call it after each press. A link or "Sign in" leads to a page for which no earlier press has asked. */
export function forgetFreePress(tab: Tab, { deed, loginPart, values }: PageStep): void {
  if (loginPart || /^(?:read|tell)$/.test(deed) || saysSignIn(String(values?.label ?? '')))
    tab.freePress = null;
}

/** Returns which part of a login a form sends, if it sends nothing else. */
function findSentPart({ filledLogin }: Tab, { form }: Press): LoginPart | undefined {
  const [name, code = ''] = filledLogin?.texts ?? [];
  const values = (form?.fields ?? []).flatMap(([, value], index) =>
    form?.defaults.includes(form.ids[index] ?? '') ? [] : [value],
  );
  const passwords = values.filter((value) => value === '••••');
  // Some pages have a field for each digit of a code.
  const isCode = (value: string) => value === code || (/^\d$/.test(value) && code.includes(value));
  const isOther = (value: string) => value !== '••••' && value !== name && !isCode(value);
  // With a second password, the form changes it.
  if (values.length === 0 || passwords.length > 1 || values.some(isOther)) return undefined;
  if (passwords.length > 0) return 'password';
  return values.includes(name ?? '') ? 'name' : 'code';
}

/**
 * Whether a press only sends a saved login to its site. Lending it was the yes for that, but only once:
 * whoever asks for the password again may want a yes to something else.
 */
export function findLoginPart(tab: Tab, press: Press, written: FormField[]): LoginPart | undefined {
  const { filledLogin: login, sentLoginPart } = tab;
  const part = findSentPart(tab, press);
  const hasName = press.form?.fields.some(([, value]) => value === login?.texts[0]);
  const isNext =
    part && sentLoginPart && part === loginParts[loginParts.indexOf(sentLoginPart) + 1];
  const isFirst = hasName && !sentLoginPart;
  return (isFirst || isNext) &&
    isInSignIn(tab, press) &&
    written.every(([, value]) => login?.texts.includes(value)) &&
    press.labels.some(isSignInLabel) &&
    press.receivers.every((url) => new URL(url).origin === login?.origin)
    ? part
    : undefined;
}

/** The fields of a page that get a saved login. */
export interface LoginForm {
  frame: Frame;
  origin: string;
  /** What it asks for, apart from the name. */
  part: LoginPart;
  selector: string;
  nameSelector: string | undefined;
}

/**
 * Whether fields belong to a form that waits for its button and then signs in. Settings save by
 * themselves what is filled in, such as a new password, and can be called "Sign-in and security".
 */
async function isSignInForm(
  tab: Tab,
  press: Press,
  { frame, selector }: LoginForm,
): Promise<boolean> {
  if (!saysOnlySignIn(tab, press)) return false;
  const { buttons } = await findFieldPlace(frame.locator(selector).first());
  const labels = [...press.labels, ...buttons];
  return (
    (press.labels.length > 0 && isSignInAddress(getAddress(tab, press))) ||
    labels.some(saysSignIn) ||
    [await frame.title(), ...press.headings, ...labels].some(isSignInLabel)
  );
}

/**
 * Reads what it means to fill in a login. Many pages send a code themselves with its last letter, and it
 * may confirm something else than who signs in.
 */
export async function readLoginForm(turn: Turn, tab: Tab, form: LoginForm): Promise<PageStep> {
  const { frame, part, selector, nameSelector = selector } = form;
  const elements = [...new Set([nameSelector, selector])].map((one) => frame.locator(one).first());
  const presses: Press[] = [];
  for (const element of elements) presses.push(await readPress(element, true));
  const press = presses.at(-1) as Press;
  const receivers = listReceivers(tab, presses);
  // Where nobody knows the user, no settings of theirs can change.
  const isSafe = !(await isUserKnown(turn, receivers)) || (await isSignInForm(tab, press, form));
  const isExpected = {
    name: isInSignIn(tab, press) && (isSafe || press.labels.length > 0),
    password: isSafe,
    code: isInSignIn(tab, press) && tab.sentLoginPart === 'password',
  }[part];
  const names = presses.map(({ typedField }) => typedField?.name ?? '');
  return {
    deed: isExpected ? 'login' : 'write',
    receivers,
    text: 'Fill this in on {site}?',
    fields: names.map((name) => [name, '••••']),
    isPress: true,
    // It is sent with the next press.
    loginPart: tab.sentLoginPart,
    name: names.at(-1) ?? '',
    elements,
    readDetails: async () => describePlace(press),
  };
}
