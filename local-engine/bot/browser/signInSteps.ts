import type { Frame, Locator } from 'playwright-core';
import type { Press } from '../../integrations/browser/page/describePress';
import type { FormField } from '../../integrations/browser/page/fields';
import { isHarmless, readPress, readProse } from '../../integrations/browser/press';
import { findFieldPlace, listButtonsBefore } from '../../integrations/browser/secretFields';
import {
  isSensitiveLabel,
  isSignInAddress,
  isSignInHeading,
  isSignInLabel,
  leadsToSignIn,
  saysLoginPurpose,
  saysSignIn,
} from '../../integrations/browser/sensitiveLabels';
import {
  type LoginPart,
  loginParts,
  type SentLogin,
  type Tab,
} from '../../integrations/browser/tab';
import type { Turn } from '../turn/turn';
import { isUserKnown, type PageStep } from './browserApprovals';
import { getBrowser } from './browserSteps';
import { describePlace, listReceivers } from './pressDetails';
import { findCause } from './toldLength';

/** Returns the address of the page or frame with an element. */
function getAddress({ url }: Tab, { receivers }: Press): string {
  const frame = receivers.at(-1) ?? url;
  return URL.parse(url)?.origin === URL.parse(frame)?.origin ? url : frame;
}

/** Whether a page says that a login does something else there, such as confirm a payment. */
async function saysPurpose({ title }: Tab, press: Press, element: Locator): Promise<boolean> {
  const fields = (press.form?.fields ?? []).map(([name]) => name);
  return [title, ...press.headings, ...fields, await readProse(element)].some(saysLoginPurpose);
}

/**
 * Whether the page names nothing for which it may want a login but to sign in. "Delete your account" and
 * "Join the team" ask for one too, and so do the settings for a second step.
 */
async function saysOnlySignIn(tab: Tab, press: Press, element: Locator): Promise<boolean> {
  const address = new URL(getAddress(tab, press));
  const isForCode = tab.sentLogin?.part === 'password';
  return (
    press.headings.every((heading) => isSignInHeading(heading, address, isForCode)) &&
    !(await saysPurpose(tab, press, element))
  );
}

/** Whether a page asks for what follows after the part of a login that was sent last. */
const isNextPart = ({ sentLogin }: Tab, part: LoginPart): boolean =>
  sentLogin !== undefined && part === loginParts[loginParts.indexOf(sentLogin.part) + 1];

/** What a lent login counts for: the last message of the user, or the run of a routine. */
const toSentLogin = (turn: Turn, id: string, part: LoginPart): SentLogin => ({
  key: `${id} ${findCause(turn, 'id')}`,
  part,
});

/** Whether a lent login was not sent that far yet. An old password would lock the account after some tries. */
function isUnsent({ w }: Turn, { key, part }: SentLogin): boolean {
  const sent = w.browsers.sentLogins.get(key);
  return !sent || loginParts.indexOf(part) > loginParts.indexOf(sent);
}

function noteSent(turn: Turn, sent: SentLogin): void {
  if (isUnsent(turn, sent)) turn.w.browsers.sentLogins.set(sent.key, sent.part);
}

/** Call it once a code is filled in, which many pages then send themselves. */
export const noteSentCode = (turn: Turn, id: string): void =>
  noteSent(turn, toSentLogin(turn, id, 'code'));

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
const canSignIn = (tab: Tab, press: Press): boolean =>
  press.labels.some(saysSignIn) ||
  (press.link ? leadsToSignIn(press.link) : isAboutSignIn(tab, press) && !isHarmless(press));

/** What a site may complete in the name of the user once they sign in. */
export interface Completed {
  text: string;
  /** The addresses of the sites where it was pressed. */
  addresses: string[];
}

/** Finds for what some sites have asked to sign in. */
export function findPressed(turn: Turn, sites: string[]): Completed | undefined {
  const { freePresses } = getBrowser(turn);
  const addresses = sites.filter((one) => freePresses.get(one) !== undefined);
  const texts = new Set(addresses.map(freePresses.get));
  return addresses.length > 0 ? { addresses, text: [...texts].join('\n') } : undefined;
}

/** Returns what a press completes if it signs in. */
export const findCompleted = (turn: Turn, tab: Tab, press: Press): Completed | undefined =>
  canSignIn(tab, press) ? findPressed(turn, listReceivers(tab, [press])) : undefined;

/** Call it after each press. */
export function noteSentLogin(turn: Turn, tab: Tab, { sentLogin }: PageStep): void {
  tab.sentLogin = sentLogin;
  if (sentLogin) noteSent(turn, sentLogin);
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
 * Returns what a press sends if that is only a saved login, to its site. Lending it was the yes for that, but
 * only once: whoever asks for the password again may want a yes to something else.
 */
export async function findSentLogin(
  turn: Turn,
  tab: Tab,
  press: Press,
  { element, written = [] }: { element: Locator; written?: FormField[] },
): Promise<SentLogin | undefined> {
  const { filledLogin: login } = tab;
  const part = login && findSentPart(tab, press);
  if (!part) return undefined;
  const sent = toSentLogin(turn, login.id, part);
  const hasName = press.form?.fields.some(([, value]) => value === login.texts[0]);
  return (hasName || isNextPart(tab, part)) &&
    // A code counts as sent once it is filled in.
    (part === 'code' || isUnsent(turn, sent)) &&
    written.every(([, value]) => login.texts.includes(value)) &&
    press.labels.some(isSignInLabel) &&
    press.receivers.every((url) => new URL(url).origin === login.origin) &&
    // Another "Continue" or "OK" of the page does something else.
    (await listButtonsBefore(element))?.some(isSignInLabel) === false &&
    (await isInSignIn(tab, press, { element, part }))
    ? sent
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
  /** The id of the login. */
  id: string;
  username: string;
}

/**
 * Reads what it means to fill in a login. Many pages send a code themselves with its last letter, and it
 * may confirm something else than who signs in.
 */
export async function readLoginForm(turn: Turn, tab: Tab, form: LoginForm): Promise<PageStep> {
  const { frame, part, selector, nameSelector = selector, id, username } = form;
  const elements = [...new Set([nameSelector, selector])].map((one) => frame.locator(one).first());
  const field = elements.at(-1) as Locator;
  const presses: Press[] = [];
  for (const element of elements) presses.push(await readPress(element, true));
  const press = presses.at(-1) as Press;
  const receivers = listReceivers(tab, presses);
  const own = ['', username, ...(tab.filledLogin ? ['••••'] : [])];
  // Settings save by themselves what is filled in. They hold what is there now, and no button follows.
  const waits = async () =>
    presses.every(({ typedField }) => own.includes(typedField?.value ?? '')) &&
    (await findFieldPlace(field)).buttons.some(
      (label) => isSignInLabel(label) || (saysSignIn(label) && !isSensitiveLabel(label, 'button')),
    );
  const isHere = () => isInSignIn(tab, press, { element: field, part });
  const isSafe = async () =>
    !(await isUserKnown(turn, receivers)) ||
    ((await waits()) && !(await saysPurpose(tab, press, field)));
  const code = toSentLogin(turn, id, 'code');
  const isExpected = {
    name: async () => (await isSafe()) && isHere(),
    password: isSafe,
    code: async () => isNextPart(tab, 'code') && isUnsent(turn, code) && isHere(),
  }[part];
  const names = presses.map(({ typedField }) => typedField?.name ?? '');
  return {
    deed: (await isExpected()) ? 'login' : 'write',
    receivers,
    text: 'Fill this in on {site}?',
    fields: names.map((name) => [name, '••••']),
    isPress: true,
    // It is sent with the next press.
    sentLogin: tab.sentLogin,
    name: names.at(-1) ?? '',
    elements,
    readDetails: async () => describePlace(press),
  };
}
