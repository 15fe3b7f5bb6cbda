import type { Frame } from 'playwright-core';
import type { Press } from '../../integrations/browser/page/describePress';
import type { FormField } from '../../integrations/browser/page/fields';
import { readPress } from '../../integrations/browser/press';
import { findFieldPlace } from '../../integrations/browser/secretFields';
import {
  isSignInAddress,
  isSignInHeading,
  isSignInLabel,
  saysSignIn,
} from '../../integrations/browser/sensitiveLabels';
import { type LoginPart, loginParts, type Tab } from '../../integrations/browser/tab';
import type { Turn } from '../turn/turn';
import { isUserKnown, type PageStep } from './browserApprovals';
import { describePlace, listReceivers } from './pressDetails';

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
