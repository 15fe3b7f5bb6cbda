import type { Dialog } from 'playwright-core';
import { decodeAddress, listWay, readAddressText } from '../../integrations/browser/addressText';
import { isForOneReader } from '../../integrations/browser/codes';
import { openPage, parseAddress } from '../../integrations/browser/openPage';
import { changesByAddress, findLink, isSerious } from '../../integrations/browser/press';
import { saysDeed } from '../../integrations/browser/readLinks';
import { leadsToSignIn } from '../../integrations/browser/sensitiveLabels';
import { removeHash } from '../../integrations/browser/site';
import type { Tab } from '../../integrations/browser/tab';
import { readDrawn } from '../../integrations/browser/whileThere';
import type { ToolCall } from '../../wire';
import type { StepResult } from '../turn/steps';
import type { Answer, Turn } from '../turn/turn';
import { formatBrowserAction } from './browserActionTexts';
import { isUserKnown, type PageStep, prepareStep, requestStepApproval } from './browserApprovals';
import { getBrowser, OPEN_TIMEOUT, runBrowserStep } from './browserSteps';
import { takeCardPicture } from './cardPicture';
import { readClick } from './clickSteps';
import { hasGivenCode } from './givenCodes';
import {
  findOwnAddresses,
  isOwnLink,
  isTold,
  isTypedAddress,
  noteToldAddresses,
} from './ownAddresses';
import { isLeaveQuestion } from './runOnPage';
import { findPressed } from './signInSteps';

/** Finds a link of the open page to this address. */
const findOpenLink = async (tab: Tab | undefined, url: string) =>
  tab && !tab.dialog ? findLink(tab.page, url).catch(() => null) : null;

const isOwnAddress = async (turn: Turn, url: string): Promise<boolean> =>
  (await findOwnAddresses(turn, [url])).length > 0;

const differsOnlyInHash = (one: string, other: string): boolean =>
  one !== other && removeHash(one) === removeHash(other);

/** Reads what a press on a link would do that the bot has read on an earlier page. */
async function readEarlierLink(turn: Turn, url: string): Promise<PageStep> {
  const { readLinks } = getBrowser(turn);
  // With another "#…", the site gets the same request.
  const { link, name: label = url } = readLinks.find(url) ?? readLinks.find(removeHash(url)) ?? {};
  const receivers = listWay(url);
  const isKnown = await isUserKnown(turn, receivers);
  const isDeed =
    link && (isKnown ? saysDeed(link.labels, url) : isSerious({ ...link, link: url, form: null }));
  const completed = leadsToSignIn(url) ? findPressed(turn, receivers) : undefined;
  return {
    deed: isDeed || completed ? 'serious' : link?.isScripted ? 'press' : 'read',
    receivers,
    text: 'Press “{label}” on {site}?',
    values: { label },
    about: [url],
    completed,
    isPress: true,
    readDetails: async () => ({ lines: label === url ? [] : [url] }),
  };
}

/** To open the address of a link does what a press on it would, wherever the bot has read it. */
async function readOpening(turn: Turn, url: string): Promise<PageStep> {
  const tab = getBrowser(turn).findSeenTab(turn.threadId);
  const exact = await findOpenLink(tab, url);
  const isOwn = exact
    ? await isOwnLink(turn, url)
    : (await isOwnAddress(turn, url)) && !isTold(turn.w, url);
  // Another "#…" loads nothing: it only tells the script of the open page what to do.
  const isInPage = tab && (exact || isOwn) && differsOnlyInHash(tab.url, url);
  const link = exact ?? (isInPage ? null : await findOpenLink(tab, removeHash(url)));
  const press =
    tab && link
      ? await readClick(turn, tab, { target: link, now: { role: 'link', name: '' } })
      : await readEarlierLink(turn, url);
  const isDeed = /^(?:serious|repeat)$/.test(press.deed);
  const isOpen = tab && removeHash(tab.url) === removeHash(url);
  const isScripted = press.deed === 'press' && !press.link && !isOpen;
  const isChange = changesByAddress(url) && !(await isTypedAddress(turn, url));
  if (isInPage || isDeed || isScripted || isChange) {
    const length = isOwn ? readAddressText(url).length : 1;
    return { ...press, deed: isDeed ? 'serious' : 'press', length };
  }
  return isOwn ? tell(url) : { deed: 'read', receivers: [url], text: '' };
}

/** The site learns what the bot has written into the address. */
function tell(url: string): PageStep {
  const told = readAddressText(url);
  return {
    deed: 'tell',
    receivers: [url],
    length: told.length,
    text: 'Open {site} and tell it this?',
    readDetails: async () => ({ lines: [told] }),
  };
}

/** A page makes links of the addresses that the bot has written into it, so these are no others. */
export async function readFollowing(turn: Turn, step: PageStep): Promise<PageStep> {
  const { deed, link, name } = step;
  if (!/^(?:read|press)$/.test(deed) || !link || !(await isOwnLink(turn, link))) return step;
  return deed === 'read'
    ? { ...tell(link), link, name }
    : { ...step, length: readAddressText(link).length };
}

/** Asks the user before the bot opens an address that orders something or tells the site much. */
export async function requestOpenApproval(
  turn: Turn,
  address: string,
  call: ToolCall,
): Promise<Answer | null> {
  const url = parseAddress(address);
  return readDrawn(async () => {
    const step = await readOpening(turn, url);
    const question = await requestStepApproval(turn, step, call);
    return question && step.elements
      ? { ...question, cardPicture: await takeCardPicture(turn, step) }
      : question;
  });
}

/**
 * Call it before an address is opened. It can be for the user alone, unless the bot has read it where
 * nobody knows them. `tab` is the page whose link is followed.
 */
export async function noteAddress(turn: Turn, url: string, tab?: Tab): Promise<void> {
  const browser = getBrowser(turn);
  const open = browser.findSeenTab(turn.threadId);
  const source = tab ?? ((await findOpenLink(open, url)) ? open : undefined);
  const isGiven = !source || (await browser.knownSites.has(source.url));
  if (isGiven && !isForOneReader(url, '') && (await isOwnAddress(turn, url))) {
    const parts = decodeAddress(readAddressText(url)).split(/[/?&=#]/);
    if (await hasGivenCode(turn, parts)) browser.knownSites.add(url);
  }
  browser.signInWays.begin(tab ? 'link' : 'open', url, isGiven);
  noteToldAddresses(turn.w, [url]);
}

export const openInBrowser = (turn: Turn, url: string, isAgreed: boolean): Promise<StepResult> =>
  runBrowserStep(turn, {
    handlesDialog: true,
    describe: () => formatBrowserAction(turn, 'agent_browser_open', url),
    async work(browser, signal) {
      const { active } = browser;
      const readAgain = () => readDrawn(() => readOpening(turn, url));
      // While it has waited for the browser, a person can have signed in there.
      if (!isAgreed)
        await prepareStep(turn, await readAgain(), active, { agreed: undefined, readAgain });
      const isOwn = await isOwnAddress(turn, url);
      await noteAddress(turn, url);
      active.freePress = undefined;
      const isSeen = getBrowser(turn).findSeenTab(turn.threadId) === active;
      // The question of a page is answered by the bot, and not by leaving the page. Another "#…" would
      // tell the page something that the bot has not read.
      const isBusy =
        active.dialog ||
        (!isSeen && differsOnlyInHash(active.url, url)) ||
        (await getBrowser(turn).holdsDraft(active));
      const tab = isBusy ? await browser.openTab() : active;
      tab.sentLogin = undefined;
      const options = { url, signal, timeoutMs: OPEN_TIMEOUT };
      let isKept = false;
      const onDialog = (dialog: Dialog) => {
        isKept ||= isLeaveQuestion(dialog);
      };
      tab.page.on('dialog', onDialog);
      await openPage(browser, tab, options).finally(() => tab.page.off('dialog', onDialog));
      if (isKept) await openPage(browser, await browser.openTab(), options);
      if (leadsToSignIn(url)) getBrowser(turn).freePresses.remove(...listWay(url));
      const { searchParams, hash } = new URL(url);
      browser.active.opened = isOwn ? [...searchParams, ['', decodeAddress(hash)]] : [];
    },
  });
