import type { Locator } from 'playwright-core';
import type { Press } from '../../integrations/browser/page/describePress';
import type { FormField } from '../../integrations/browser/page/fields';
import { readPress } from '../../integrations/browser/press';
import {
  isForSignIn,
  isSensitiveLabel,
  isSignInLabel,
} from '../../integrations/browser/sensitiveLabels';
import { type LoginPart, loginParts, type Tab } from '../../integrations/browser/tab';
import type { PageStep } from './browserApprovals';
import { describePlace, listReceivers } from './pressDetails';

/** Whether the page or frame with an element is there to sign in, and not to confirm something. */
function isInSignIn({ title, url }: Tab, { labels, headings, receivers }: Press): boolean {
  const frame = receivers.at(-1) ?? url;
  const address = URL.parse(url)?.origin === URL.parse(frame)?.origin ? url : frame;
  // "Delete your account" may ask for a login too.
  const isForDeed = headings.some((heading) => isSensitiveLabel(heading, 'button'));
  return !isForDeed && isForSignIn(address, [title, ...labels, ...headings]);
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

/**
 * Reads what it means to fill in a name or a one-time code. Many pages send it themselves with its last
 * letter, and it may confirm something else than who signs in.
 */
export async function readLoginField(
  tab: Tab,
  target: Locator,
  part: 'name' | 'code',
): Promise<PageStep> {
  const press = await readPress(target, true);
  const name = press.typedField?.name ?? '';
  const isExpected = part === 'name' || tab.sentLoginPart === 'password';
  return {
    deed: isExpected && isInSignIn(tab, press) ? 'login' : 'write',
    receivers: listReceivers(tab, [press]),
    text: 'Fill this in on {site}?',
    fields: [[name, '••••']],
    isPress: true,
    // It is sent with the next press.
    loginPart: tab.sentLoginPart,
    name,
    readDetails: async () => describePlace(press),
  };
}
