import {
  agreement,
  answerWords,
  confirmWords,
  consentWords,
  deedVerbs,
  deedWords,
  endWords,
  loginPurposes,
  orderVerbs,
  orderWords,
  questionWords,
  readOnlyWords,
  refusalWords,
  signInButtons,
  signInCodeHeadings,
  signInHeadings,
  signInWords,
  smallWords,
  thankWords,
  viewWords,
} from './labelWords';
import {
  matchOnly,
  matchStart,
  matchVerb,
  matchWhole,
  matchWords,
  removeWords,
  toPattern,
} from './matchWords';

const saysOrder = matchWords(orderWords);
const saysDeed = matchWords(deedWords);
const saysEnd = matchWords(endWords);
const beginsOrder = matchVerb(orderVerbs);
const beginsDeed = matchVerb(deedVerbs);
const agrees = matchStart(agreement);

/** On links and search buttons, "order" counts only alone or with the thing that is ordered. */
const orderPhrases =
  /^(?:(?:order|book)(?: (?:a|an|the|this|your|it|here|online|today|\p{L}+ for) ?.*)?|subscribe|reserve|confirm)$/iu;

const readOnlyPhrases = new RegExp(
  `^(?:${toPattern(questionWords)}(?!\\p{L})(?!.*(?:&|,| and | und | y | et | и ))|${toPattern(readOnlyWords)}(?!\\p{L}))`,
  'iu',
);
/** Such as "Order 17". With a price, it orders. */
const numberedThing = /^(?:order|book|pay|buy|purchase|post|sort|vote)s? [#№\d](?!.*\p{Sc})/iu;

const viewMatchers = viewWords.map(({ verbs, things }) => matchOnly([verbs, things], smallWords));

/** Whether a label only changes what a page shows, such as "Delete all filters". */
const changesView = (label: string): boolean => viewMatchers.some((matches) => matches(label));

/** Returns whether a label may mean an order or a payment, and not only a message. */
export const isOrderLabel = (label: string): boolean =>
  saysOrder.test(label) ||
  beginsOrder.test(label) ||
  /money|geld|dinero|argent|деньги|\p{Sc}/iu.test(label);

/** A longer part of a link belongs to a headline, such as "Pay less for your phone bill". */
const MAX_LINK_WORDS = 4;

/** Returns whether the label of a control says that it orders, pays, sends or deletes something. */
export function isSensitiveLabel(
  label: string,
  controlType: 'button' | 'link' | 'search',
): boolean {
  const text = label.trim().replace(/\s+/g, ' ');
  if (readOnlyPhrases.test(text) || numberedThing.test(text) || changesView(text)) return false;
  // On the button of a search form, "Send" only means "Search".
  if (controlType === 'search') return saysOrder.test(text) || orderPhrases.test(text);
  const isClear = (part: string) => [saysOrder, saysDeed, saysEnd].some((one) => one.test(part));
  if (controlType === 'button')
    return isClear(text) || beginsOrder.test(text) || beginsDeed.test(text);
  const parts = text
    .split(/ (?:and|und|y|et|и) /i)
    .filter((part) => part.split(' ').length <= MAX_LINK_WORDS);
  return (agrees.test(text) ? [text] : parts).some(
    (part) => isClear(part) || orderPhrases.test(part),
  );
}

const clearStarts = [orderWords, deedWords, endWords, consentWords].map(matchVerb);
const otherStarts = [beginsOrder, beginsDeed];
/** The stems of Russian verbs also begin nouns, such as "Отправленные". */
const isVerb = /^(?:\P{Script=Cyrillic}|\p{L}*(?:ть|ться|те|тесь)(?!\p{L}))/iu;

/** Returns whether a label begins with what it does, such as "Pay your open bill of 49,90 € now". */
export function beginsWithDeed(label: string): boolean {
  const text = label.trim().replace(/\s+/g, ' ');
  const has = (starts: RegExp[]) => starts.some((start) => start.test(text));
  if (readOnlyPhrases.test(text) || changesView(text)) return false;
  return has(clearStarts) || (has(otherStarts) && isVerb.test(text) && !numberedThing.test(text));
}

/** Returns whether a label says that it deletes, ends or leaves something. */
export const isEndingLabel = (label: string): boolean => saysEnd.test(label);

/** Returns what a question says besides whether something shall really be deleted or cancelled. */
export const removeConfirmWords = removeWords(confirmWords);

const answers = [answerWords, consentWords].map(matchStart);

/** Whether a button answers what stands above it, and says little without that. */
export const isAnswerLabel = (label: string): boolean =>
  answers.some((start) => start.test(label.trim()));

const refuses = new RegExp(
  `^${toPattern(refusalWords)}(?:\\P{L}*$|,| ${toPattern(thankWords)}(?!\\p{L}))`,
  'iu',
);

/** Whether a button answers no, whatever it then says about that, such as "No thanks, I pay full price". */
export const isRefusal = (label: string): boolean => refuses.test(label.trim());

const viewVerbs = viewWords.map(({ verbs }) => matchVerb(verbs));

/** Whether a button among filters or in a calendar sets or removes what was chosen there. */
export const setsView = (label: string): boolean =>
  viewVerbs.some((verbs) => verbs.test(label)) && !saysOrder.test(label);

const signsIn = matchWhole(signInButtons);

/** Whether a button can be the one that signs in. */
export const isSignInLabel = (label: string): boolean =>
  signsIn.test(label.replace(/[^\p{L} ]/gu, '').trim());

const signInText = matchWords(signInWords);

/** Whether a title or label is about signing in. */
export const saysSignIn = (text: string): boolean => signInText.test(text);

const loginPurpose = matchWords(loginPurposes);

/** Whether a page for signing in says that its login does something else, such as delete the account. */
export const saysLoginPurpose = (text: string): boolean =>
  saysEnd.test(text) || loginPurpose.test(text);

const saysToSignIn = matchOnly([signInHeadings], smallWords);
const saysToGiveCode = matchOnly([signInCodeHeadings], smallWords);

/**
 * Whether a heading says nothing but that somebody signs in on this site, or gives a code for that. It may
 * only name the site.
 */
export function isSignInHeading(heading: string, { hostname }: URL, isForCode: boolean): boolean {
  const words = heading.toLowerCase().match(/\p{L}+/gu) ?? [];
  const isOther = (word: string) =>
    !saysToSignIn(`login ${word}`) && !(isForCode && saysToGiveCode(word));
  const others = words.filter(isOther);
  const names = hostname.split(/[.-]/);
  return names.includes(others.join('')) || others.every((word) => names.includes(word));
}

const signInAddress =
  /^auth\.|(?:^|[./_-])(?:log[-_]?[io]n|sign[-_]?in|sessions?|sso)(?:[./_-]|$)/i;

export function isSignInAddress(address: string): boolean {
  const { hostname, pathname } = new URL(address);
  return signInAddress.test(hostname + pathname);
}

/** Whether a link signs in, also through another site, as `/auth/google` does. */
export const leadsToSignIn = (link: string): boolean =>
  isSignInAddress(link) || /[./_-]o?auth\d?(?:[./_-]|$)/i.test(new URL(link).pathname);
