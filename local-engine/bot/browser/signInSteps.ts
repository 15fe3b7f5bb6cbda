import type { Frame, Locator } from 'playwright-core';
import { shortenText } from '../../../src/engine/shortenText';
import type { Press } from '../../integrations/browser/page/describePress';
import type { FormField } from '../../integrations/browser/page/fields';
import { readPress, readProse } from '../../integrations/browser/press';
import { findFieldPlace } from '../../integrations/browser/secretFields';
import {
  isSignInAddress,
  isSignInHeading,
  isSignInLabel,
  leadsToSignIn,
  saysLoginPurpose,
  saysSignIn,
} from '../../integrations/browser/sensitiveLabels';
import { getSite } from '../../integrations/browser/site';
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
 * Whether the page names nothing for which it may want a login but to sign in. "Delete your account" and
 * "Join the team" ask for one too, and so do the settings for a second step.
 */
async function saysOnlySignIn(tab: Tab, press: Press, element: Locator): Promise<boolean> {
  const address = new URL(getAddress(tab, press));
  const isForCode = tab.sentLoginPart === 'password';
  const fields = (press.form?.fields ?? []).map(([name]) => name);
  return (
    press.headings.every((heading) => isSignInHeading(heading, address, isForCode)) &&
    ![tab.title, ...fields, await readProse(element)].some(saysLoginPurpose)
  );
}

/** Whether a page asks for what follows after the part of a login that was sent last. */
const isNextPart = ({ sentLoginPart }: Tab, part: LoginPart | undefined): boolean =>
  sentLoginPart !== undefined &&
  part !== undefined &&
  part === loginParts[loginParts.indexOf(sentLoginPart) + 1];

/**
 * Whether the page or frame with an element says that it is there to sign in, and nothing else. Its address
 * does not count: the host for signing in also has the pages that let an app in or reset the password.
 */
const isInSignIn = async (
  tab: Tab,
  press: Press,
  { element, part }: { element: Locator; part: LoginPart },
): Promise<boolean> =>
  (isNextPart(tab, part) || [tab.title, ...press.labels, ...press.headings].some(saysSignIn)) &&
  saysOnlySignIn(tab, press, element);

/** Whether the page or frame with an element is about signing in. */
const isAboutSignIn = (tab: Tab, press: Press): boolean =>
  isSignInAddress(getAddress(tab, press)) || [tab.title, ...press.headings].some(saysSignIn);

/** Whether a press can sign in, by a login or through another site. */
export const canSignIn = (tab: Tab, press: Press): boolean =>
  press.labels.some(saysSignIn) ||
  (press.link ? leadsToSignIn(press.link) : isAboutSignIn(tab, press));

/**
 * Whether a site may ask to sign in for what a link or a dialog does. For visitors, "Follow" is often a link
 * to the page for signing in. In the bar of a site, such links only sign in, as "My account".
 */
export const needsSignIn = (tab: Tab, press: Press): boolean =>
  (press.link ? isSignInAddress(press.link) : press.opensDialog) &&
  !press.isInBar &&
  !press.labels.some(saysSignIn) &&
  !isAboutSignIn(tab, press);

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
  const isButton = step.deed === 'press' && step.isPress && !step.onlyOpens && !step.canSignIn;
  if (!isButton && !step.needsSignIn) return;
  const { url, documentId, seen: elements, title } = tab;
  const { lines, around = [] } = await readDetails(step);
  // A page without a title has its address as one.
  const name = url.includes(title) ? '' : title;
  const texts = [tab.pressed, name, ...around, ...lines.filter((one) => typeof one === 'string')];
  const text = shortenText([...new Set(texts)].filter(Boolean).join(' – '), MAX_PRESSED);
  tab.freePress = { ...(tab.freePress ?? { url, documentId, elements }), text };
}

/** Call it after each press. A link or "Sign in" leads to a page for which no earlier press has asked. */
export function forgetFreePress(tab: Tab, step: PageStep): void {
  const { deed, loginPart, values, needsSignIn } = step;
  const isLink = /^(?:read|tell)$/.test(deed) && !needsSignIn;
  if (loginPart || isLink || saysSignIn(String(values?.label ?? ''))) tab.freePress = null;
}

/** Returns what was pressed before a bot opens an address, if its site has asked to sign in for that. */
export function keepFreePress({ freePress, url }: Tab, address: string): FreePress | null {
  const hasAsked = freePress && url !== freePress.url && isSignInAddress(url);
  return hasAsked && getSite(address) === getSite(freePress.url) ? freePress : null;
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
export async function findLoginPart(
  tab: Tab,
  press: Press,
  { element, written = [] }: { element: Locator; written?: FormField[] },
): Promise<LoginPart | undefined> {
  const { filledLogin: login, sentLoginPart } = tab;
  const part = findSentPart(tab, press);
  const hasName = press.form?.fields.some(([, value]) => value === login?.texts[0]);
  const isFirst = hasName && !sentLoginPart;
  return part &&
    (isFirst || isNextPart(tab, part)) &&
    written.every(([, value]) => login?.texts.includes(value)) &&
    press.labels.some(isSignInLabel) &&
    press.receivers.every((url) => new URL(url).origin === login?.origin) &&
    (await isInSignIn(tab, press, { element, part }))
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
  const field = frame.locator(selector).first();
  if (!(await saysOnlySignIn(tab, press, field))) return false;
  const { buttons } = await findFieldPlace(field);
  const labels = [...press.labels, ...buttons];
  return (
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
  const isHere = () => isInSignIn(tab, press, { element: frame.locator(selector).first(), part });
  const isExpected = {
    name: async () => (isSafe || press.labels.length > 0) && (await isHere()),
    password: async () => isSafe,
    code: async () => tab.sentLoginPart === 'password' && (await isHere()),
  }[part];
  const names = presses.map(({ typedField }) => typedField?.name ?? '');
  return {
    deed: (await isExpected()) ? 'login' : 'write',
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
