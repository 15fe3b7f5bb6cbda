import type { ElementHandle, Locator } from 'playwright-core';
import { shortenText } from '../../../src/engine/shortenText';
import type { Mask } from '../../base/createMask';
import { hashOf } from '../../base/ids';
import type { TextValues } from '../../base/texts/language';
import { createCardText, type TextLine } from '../../base/texts/translatableText';
import { findsSomebody } from '../../integrations/browser/codes';
import type { Press } from '../../integrations/browser/page/describePress';
import { normalizeSpaces } from '../../integrations/browser/page/dom';
import type { FormField } from '../../integrations/browser/page/fields';
import { shortenLabel } from '../../integrations/browser/press';
import { getHost, getSite } from '../../integrations/browser/site';
import type { SentLogin, Tab } from '../../integrations/browser/tab';
import { getBrowserAccess } from '../../sharing/loan';
import type { CardRecord, ToolCall } from '../../wire';
import type { StoredFile } from '../../workspaces/files/files';
import { createVaultMask } from '../../workspaces/vault/secrets';
import { findApprovalSource, requestCallApproval } from '../approvals/requestApproval';
import { formatField } from '../tools/formatArguments';
import type { Answer, Turn } from '../turn/turn';
import { findAllowKey, getLabel } from './allowKeys';
import { type Deed, findReason } from './browserRules';
import { getBrowser, type SeenPage } from './browserSteps';
import { hasGivenCode } from './givenCodes';
import { isGivenNumber } from './givenTexts';
import { hashField, isAgreedPlace, makeFacts, readDetails, type StepFacts } from './samePlace';
import type { Completed } from './signInSteps';
import { addToldLength, getToldLength } from './toldLength';

/** What a bot is about to do in its browser, as far as the page shows it. */
export interface PageStep {
  deed: Deed;
  /** The addresses of all sites that learn of it, beginning with the page. */
  receivers: string[];
  /** How much these learn that the bot has chosen, in characters. */
  length?: number;
  /** The question of the card. Its `{site}` is filled in here. */
  text: string;
  values?: TextValues;
  /** What the bot writes. */
  fields?: FormField[];
  /** Whether there is a password among that. */
  hasPassword?: boolean;
  /** What it gives to the site. */
  file?: StoredFile;
  /** The texts that stood there before, and are lost. */
  replaced?: string[];
  /** What the page says of the fields that get it. */
  presses?: Press[];
  /** Whether the site is only asked about that. */
  isLookup?: boolean;
  /** The name of the entry to which the pressed button belongs. */
  entry?: string;
  /** What the page asks in the dialog with the pressed button. */
  question?: string;
  /** What the page has written on the pressed button. */
  words?: string | undefined;
  /** What the browser itself sends with the press, and not a script. */
  sent?: FormField[] | undefined;
  /** Whether something is pressed that can send what the page holds. */
  isPress?: boolean;
  /** Whether it only opens something, such as an entry, so that a lasting yes for the site covers it. */
  onlyOpens?: boolean;
  /** Whether it selects an entry of a list, whose words then only say which one. */
  selectsEntry?: boolean;
  /** What a card says of it if its site asks to sign in for that. */
  wish?: string;
  /** What was pressed before, if this signs in and so completes it. */
  completed?: Completed | undefined;
  /** What its site has got of a lent login afterwards. */
  sentLogin?: SentLogin | undefined;
  /** The address of the link that is followed. */
  link?: string;
  /** What is agreed to besides what `text` and `values` say, such as the question that a button answers. */
  about?: string[];
  /** The pressed or filled element, as the user reads it beside the step. */
  name?: string;
  /** The fields that are filled in, and last what is pressed. A picture of the page marks them. */
  elements?: (Locator | ElementHandle)[];
  readDetails?: () => Promise<Details>;
}

export interface Details {
  /** What else the card must show. */
  lines: TextLine[];
  /** What was pressed before, such as the entry of a list. */
  chosen?: string;
  /** What tells the page of a step from others, from the outside in. */
  around?: string[];
  /** What the form already contains. */
  filledIn?: FormField[];
  /** What must stay the same until the press, if it is not the lines. */
  compared?: unknown;
  /** What a press sends that nobody sees, such as the number of a request. */
  hidden?: FormField[];
  /** What the page and the part with the element are about. */
  headings?: string[];
  /**
   * The texts around the element, each on a line of its own. `PRESSED` ends those that say what a press is
   * about. A form may change its own while it is filled in.
   */
  place?: string;
  /** Those that the card says, which must still stand there at the press. */
  shownPlace?: string;
  /** Whether they are an entry of a list or a dialog, to which nothing may be added either. */
  isEntry?: boolean;
  isBuying?: boolean;
  /** Whether it sends a text that stood there before. */
  hasText?: boolean;
  /** Whether it only searches the site. */
  isSearch?: boolean;
}

const ONLY_LOOKS = 'Nothing was done: your owner only lets you look at pages. Tell the user so.';
export const HAS_CHANGED = 'Nothing was done: the page has changed. Look at it and try again.';

/** Whether the user may be known at one of these addresses. */
export async function isUserKnown(turn: Turn, addresses: string[]): Promise<boolean> {
  const { knownSites } = getBrowser(turn);
  return (await Promise.all(addresses.map((url) => knownSites.has(url)))).includes(true);
}

/** Returns why the user must be asked about a step, or null. */
async function findReasonToAsk(turn: Turn, step: PageStep) {
  const { deed, receivers, length = 0, isLookup, fields = [] } = step;
  // Such as "Track my parcel 00340434161094". Afterwards, the site knows whose it is.
  const isErrand =
    deed === 'write' && isLookup && fields.every(([, value]) => isGivenNumber(turn, value));
  const reason = findReason({
    ...{ deed: isErrand ? 'search' : deed, length },
    isKnown: await isUserKnown(turn, receivers),
    told: getToldLength(turn),
  });
  const mayOnlyLook = getBrowserAccess(turn.w, turn.botId) !== 'act';
  if (mayOnlyLook && (reason || !/^(?:read|tell)$/.test(deed))) throw new Error(ONLY_LOOKS);
  return reason;
}

const reasons = {
  rule: 'You may be signed in there, so this happens in your name.',
  length: '',
  limit: 'The bot has already told other sites a lot.',
};

interface CardFacts extends Details {
  tab: Tab | undefined;
  reason: keyof typeof reasons;
}

/** How much a card says of a text that is lost. */
const MAX_REPLACED = 100;

/** Returns the texts that a step replaces, without those that the bot has written itself and not sent yet. */
function listReplaced(turn: Turn, { replaced = [] }: PageStep, tab: Tab | undefined): string[] {
  const drafts = getBrowser(turn).unread.list(tab?.url ?? '');
  const own = new Set(drafts.map(([, value]) => normalizeSpaces(value)));
  return replaced.map(normalizeSpaces).filter((text) => text !== '' && !own.has(text));
}

/** How much a card says of a heading. */
const MAX_HEADING = 100;

/** Returns what tells the page and the part with a step from others, unless the card says it anyway. */
function describePage(tab: Tab | undefined, { around, lines }: Details, hide: Mask): string {
  if (!around) return '';
  // A page without a title has its address as one.
  const title = tab && !tab.url.includes(tab.title) ? tab.title : '';
  const names = [...new Set([title, ...around].map(normalizeSpaces))].filter(Boolean);
  const said = lines.flatMap((line) => (typeof line === 'string' ? line.split('\n') : []));
  return names
    .filter(
      (name) =>
        !said.some((line) => `${line} `.startsWith(`${name} `)) &&
        !names.some((other) => other !== name && other.includes(name)),
    )
    .map((name) => shortenText(hide(name), MAX_HEADING))
    .join(' › ');
}

/** Returns what the bot has written into the address of the page, unless the card says it anyway. */
function listOpened(tab: Tab | undefined, { lines }: Details, fields: FormField[]): FormField[] {
  const said = normalizeSpaces([...lines, ...fields.flat()].join(' '));
  return (tab?.opened ?? []).filter(
    ([, value]) => value !== '' && !said.includes(normalizeSpaces(value)),
  );
}

/** Whether a card hides what stands in a field. */
export const isHidden = ([, value]: FormField): boolean => value === '••••';

/** A card hides passwords, so it would look the same with one of the user. */
const OWN_PASSWORD = 'The password comes from the bot, not from your saved logins.';

/** Whether a step writes a password of the bot, or can send one that it has written before. */
const hasOwnPassword = (turn: Turn, step: PageStep, tab: Tab | undefined): boolean =>
  step.hasPassword === true ||
  (step.isPress === true &&
    !tab?.filledLogin &&
    getBrowser(turn).unread.listOthers(step.receivers, []).some(isHidden));

/** Creates the card for a step. */
function makeCard(turn: Turn, step: PageStep, { tab, reason, ...details }: CardFacts) {
  const { lines, filledIn = [], headings = [], compared = lines } = details;
  const chosen = step.completed?.text ?? details.chosen;
  const hide = createVaultMask(turn.w);
  const format = ([name, value]: FormField) => formatField(hide(name), hide(value));
  const [first = '', ...receivers] = step.receivers;
  const site = getHost(first).replace(/^www\./, '');
  const others = new Set(receivers.filter((one) => getSite(one) !== getSite(first)).map(getHost));
  const written = (step.fields ?? []).map(format);
  const shown = [...filledIn, ...(step.fields ?? [])];
  const earlier = step.isPress ? getBrowser(turn).unread.listOthers(step.receivers, shown) : [];
  const replaced = listReplaced(turn, step, tab);
  const opened = step.isPress && details.around ? listOpened(tab, details, shown) : [];
  const explanation = step.deed === 'press' || reason === 'limit' ? reasons[reason] : '';
  const receiver = [...others].join(', ');
  const page = describePage(tab, details, hide);
  const label = getLabel(turn, step);
  const shortLabel = shortenLabel(label);
  const head = { text: step.text, values: { ...step.values, label: shortLabel, site } };
  const text = createCardText(
    turn.w,
    head,
    ...(explanation ? [{ text: explanation }] : []),
    ...(shortLabel === label ? [] : [label]),
    ...(receiver ? [{ text: 'This goes to {receiver}.', values: { receiver } }] : []),
    ...(page ? [{ text: 'Page: {text}', values: { text: page } }] : []),
    ...(chosen ? [{ text: 'Pressed before: {text}', values: { text: hide(chosen) } }] : []),
    ...lines.map((line) => (typeof line === 'string' ? hide(line) : line)),
    ...(hasOwnPassword(turn, step, tab) ? [{ text: OWN_PASSWORD }] : []),
    ...filledIn.map(format),
    ...written,
    ...replaced.map((text) => ({
      text: 'Replaces: {text}',
      values: { text: shortenText(hide(text), MAX_REPLACED) },
    })),
    ...[...earlier, ...opened].map((field) => ({
      text: 'Entered earlier: {text}',
      values: { text: format(field) },
    })),
  );
  // It does not depend on the language: the user may approve on another device.
  const parts = [head, label, receiver, headings, compared, written, replaced, earlier];
  return { ...text, wish: hashOf(JSON.stringify(parts)), site };
}

/** Whether a step may change something that stays, so that it must not be repeated by mistake. */
export const changesSomething = async (turn: Turn, step: PageStep): Promise<boolean> =>
  (await findReasonToAsk(turn, step).catch(() => null)) === 'rule';

/** Asks the user about a step if it needs a yes. */
export async function requestStepApproval(
  turn: Turn,
  step: PageStep,
  call: ToolCall,
): Promise<Answer | null> {
  const reason = await findReasonToAsk(turn, step);
  if (!reason) return null;
  const tab = getBrowser(turn).findSeenTab(turn.threadId);
  const details = await readDetails(step);
  const allowKey = findAllowKey(turn, step, details, tab);
  const refs = JSON.stringify(call.input);
  const elements = [...(tab?.seen ?? [])].filter(([ref]) => refs.includes(`"${ref}"`));
  const page: SeenPage | undefined = tab && {
    url: tab.url,
    entry: await tab.readEntry(),
    documentId: tab.documentId,
    stepCount: tab.stepCount,
    frames: await tab.listFrames(),
    place: details.shownPlace,
    hidden: details.hidden?.map(hashField),
    readAt: turn.w.clock.now(),
    isBuying: details.isBuying,
    isSerious: step.deed === 'serious',
    elements,
  };
  const card = { ...makeCard(turn, step, { ...details, tab, reason }), tool: call.name, page };
  return requestCallApproval(turn, { ...card, ...(allowKey && { allowKey }) }, call);
}

/**
 * Call it right before a step. Throws unless it is still the one that the user has agreed to, or one
 * that needs no yes. Returns what must stay the same until the page gets it.
 */
export async function prepareStep(
  turn: Turn,
  step: PageStep,
  tab: Tab,
  { agreed, readAgain }: { agreed: CardRecord | undefined; readAgain: () => Promise<PageStep> },
): Promise<StepFacts> {
  const reason = await findReasonToAsk(turn, step);
  const { unread } = getBrowser(turn);
  // Ticks and amounts are no text that something could send.
  const written = step.deed === 'press' ? [] : (step.fields ?? []);
  const needsYes = agreed !== undefined || reason !== null;
  const details = needsYes ? await readDetails(step) : { lines: [] };
  if (agreed) {
    const { wish } = makeCard(turn, step, { ...details, tab, reason: reason ?? 'rule' });
    const page = agreed.page as SeenPage | undefined;
    const isSame =
      wish === agreed.wish && (await isAgreedPlace(turn, tab, { step, details, page, readAgain }));
    if (!isSame) throw new Error(HAS_CHANGED);
    // Until something is pressed, the page can make something else of the text.
    unread.add(step.receivers, written);
  } else if (reason) {
    const allowKey = findAllowKey(turn, step, details, tab);
    if (!findApprovalSource(turn, allowKey ?? '')) throw new Error(HAS_CHANGED);
    unread.add(step.receivers, written);
    if (details.isSearch) unread.remove(step.receivers, [...(details.filledIn ?? []), ...written]);
  } else addToldLength(turn, step.length ?? 0);
  const values = (step.fields ?? []).map(([, value]) => value);
  const asksForOne = async () => values.some(findsSomebody) || hasGivenCode(turn, values);
  if (
    /^(?:write|file|serious)$/.test(step.deed) ||
    (step.deed === 'search' && (await asksForOne())) ||
    // Such as a button that signs in for the page around its frame.
    (needsYes && step.isPress && (await isUserKnown(turn, step.receivers)))
  )
    getBrowser(turn).knownSites.add(...step.receivers);
  return makeFacts(step, details, needsYes);
}
