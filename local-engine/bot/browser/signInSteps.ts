import type { Locator } from 'playwright-core';
import type { Press } from '../../integrations/browser/page/describePress';
import type { FormField } from '../../integrations/browser/page/fields';
import { readPress } from '../../integrations/browser/press';
import {
  isForSignIn,
  isSensitiveLabel,
  isSignInLabel,
} from '../../integrations/browser/sensitiveLabels';
import type { Tab } from '../../integrations/browser/tab';
import type { PageStep } from './browserApprovals';
import { describePlace, listReceivers } from './pressDetails';

/** Whether the page or frame with an element is there to sign in. */
export function isInSignIn({ title, url }: Tab, { labels, headings, receivers }: Press): boolean {
  const frame = receivers.at(-1) ?? url;
  const address = URL.parse(url)?.origin === URL.parse(frame)?.origin ? url : frame;
  return isForSignIn(address, [title, ...labels, ...headings]);
}

/** "Delete your account" may ask for a login too. */
export const confirmsDeed = ({ headings }: Press): boolean =>
  headings.some((heading) => isSensitiveLabel(heading, 'link'));

/**
 * Whether a press only sends a saved login to its site. Lending it was the yes for that. A page that
 * asks for the password or a code alone may want a yes to something else.
 */
export function isSigningIn(tab: Tab, press: Press, written: FormField[]): boolean {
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
