import { listWay } from '../../integrations/browser/addressText';
import type { Press } from '../../integrations/browser/page/describePress';
import { normalizeSpaces } from '../../integrations/browser/page/dom';
import {
  changesByAddress,
  isHarmless,
  isSerious,
  readPress,
} from '../../integrations/browser/press';
import { isDeedLink } from '../../integrations/browser/readLinks';
import { isAnswerLabel, isSensitiveLabel } from '../../integrations/browser/sensitiveLabels';
import type { PressedElement, Tab } from '../../integrations/browser/tab';
import { hideVaultValues } from '../../workspaces/vault/secrets';
import type { Turn } from '../turn/turn';
import { describeWish } from './askedSignIn';
import { isUserKnown, type PageStep } from './browserApprovals';
import type { Deed } from './browserRules';
import { isAgreedQuestion } from './dialogSteps';
import { listReceivers, readPressDetails } from './pressDetails';
import { findCompleted, findSentLogin } from './signInSteps';

interface ButtonPress extends Press {
  /** What the page has written on the button. */
  words: string;
}

const TAKES_VALUE =
  'Nothing was done: a click would choose something here that nobody has named. Write the value of a slider with agent_browser_type, and choose from a list with agent_browser_select.';

/**
 * Reads what a click does. The words of a button are also those that the bot has read, because the
 * page can have drawn them around it.
 */
export async function readButtonPress({
  target,
  now: { role, name },
}: PressedElement): Promise<ButtonPress> {
  const press = await readPress(target);
  if (press.takesValue) throw new Error(TAKES_VALUE);
  const isButton = /^(?:button|link|menuitem)$/.test(role) && name !== '';
  const words = normalizeSpaces(name);
  const labels = isButton ? [...new Set([words, ...press.labels])] : press.labels;
  const isTick = /^(?:checkbox|radio|switch)$/.test(role);
  // "✕" says less than "Delete photo", which stands behind it, and "5" less than "5 January".
  const label = (isTick && words) || labels.find((one) => /\p{L}{2}/u.test(one));
  return {
    ...press,
    labels,
    label: label || press.label || (labels[0] ?? ''),
    words: press.labels.join(' '),
  };
}

/** How much of what a page says above “Accept”, for example, tells which one it is. */
const MAX_ABOVE = 80;

/** Returns what a permission for a button covers besides its words. */
function readAbout({ w }: Turn, press: Press, isAnswer: boolean): string[] {
  const { question, place, headings, state, leadsTo } = press;
  const simplify = (text: string) => normalizeSpaces(text.replace(/\d+/g, ''));
  // An id tells as little as the name of an entry.
  const path = leadsTo.split(/[/?&=#]/).filter((part) => !/\d/.test(part));
  const around = place.isEntry
    ? [place.shown]
    : [...headings, hideVaultValues(w, press.above).slice(-MAX_ABOVE)];
  const answered = question || around.map(simplify).join(' ');
  return [state, path.join('/'), isAnswer ? answered : ''];
}

export async function readClick(turn: Turn, tab: Tab, element: PressedElement): Promise<PageStep> {
  const press = await readButtonPress(element);
  const { label, link, question } = press;
  const isChange = link !== '' && changesByAddress(link);
  const receivers = listReceivers(tab, [press, { receivers: isChange ? listWay(link) : [] }]);
  const isKnown = await isUserKnown(turn, receivers);
  const isFree = !isKnown && isHarmless(press);
  const isDeed =
    isKnown && link ? await isDeedLink(element.target, press) : !isFree && isSerious(press);
  // “Yes” does what its dialog asks about.
  const isAnswer = !isFree && !isDeed && !link;
  const agreesToDeed = isAnswer && isSensitiveLabel(question, 'button');
  const sentLogin = await findSentLogin(turn, tab, press, { element: element.target });
  const completed = findCompleted(turn, tab, press);
  const getDeed = (): Deed => {
    // The same question that a card has just shown is about the next thing.
    const isNew = question !== '' && press.isNewQuestion && question !== tab.agreed?.question;
    if (isNew && isAgreedQuestion(tab, turn, { question, answer: label })) return 'repeat';
    if (isDeed || agreesToDeed || completed) return 'serious';
    if (link && !isChange) return 'read';
    return sentLogin ? 'login' : 'press';
  };
  const deed = getDeed();
  const onlyOpens =
    !isChange &&
    (press.isItem ? press.state === '' : press.form?.isSearch === true && press.form.isSubmitted);
  return {
    deed,
    wish: describeWish(tab, press, label),
    completed,
    sentLogin,
    receivers,
    length: 1,
    text: label ? 'Press “{label}” on {site}?' : 'Press a button without words on {site}?',
    values: { label },
    entry: press.place.name || press.place.chosen.at(-1),
    words: press.words,
    about: readAbout(turn, press, agreesToDeed || (isAnswer && isAnswerLabel(label))),
    question,
    isPress: true,
    sent: press.form?.isSubmitted ? press.form.fields : [],
    onlyOpens,
    selectsEntry: press.isItem && press.state !== '',
    link,
    name: label,
    elements: [element.target],
    readDetails: () => readPressDetails(element.target, press),
  };
}
