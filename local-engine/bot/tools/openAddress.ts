import { isSearchEngine, readAddressText } from '../../integrations/browser/addressText';
import { parseAddress } from '../../integrations/browser/openPage';
import { isSerious, readLinkPress } from '../../integrations/browser/press';
import { hasSecret } from '../../integrations/browser/secretAddress';
import type { Tab } from '../../integrations/browser/tab';
import type { ToolCall } from '../../wire';
import type { Answer, Turn } from '../turn/turn';
import { type PageStep, requestStepApproval } from './browserApprovals';
import { getBrowser } from './browserSteps';
import { addToldLength, findOwnAddresses } from './ownAddresses';

/** Returns what a link of the open page to this address says, or null if there is none. */
const findLink = async (tab: Tab | undefined, url: string) =>
  tab ? readLinkPress(tab.page, url).catch(() => null) : null;

async function readOpening(turn: Turn, url: string): Promise<PageStep> {
  const link = await findLink(getBrowser(turn).findSeenTab(turn.threadId), url);
  const receivers = [url];
  if (link && isSerious(link)) {
    const { label } = link;
    const text = 'Press “{label}” on {site}?';
    const readDetails = async () => ({ lines: [url] });
    return { deed: 'serious', receivers, text, values: { label }, readDetails };
  }
  const isOwn = !link && (await findOwnAddresses(turn, [url])).length > 0;
  const told = readAddressText(url);
  return {
    deed: isOwn ? 'tell' : 'read',
    receivers,
    length: told.length,
    text: 'Open {site} and tell it this?',
    readDetails: async () => ({ lines: [told] }),
  };
}

/** Asks the user before the bot opens an address that orders something or tells the site much. */
export async function requestOpenApproval(
  turn: Turn,
  address: string,
  call: ToolCall,
): Promise<Answer | null> {
  const step = await readOpening(turn, parseAddress(address));
  const question = await requestStepApproval(turn, step, call);
  if (!question && step.deed === 'tell') addToldLength(turn, step.length ?? 0);
  return question;
}

/**
 * Call it before an address is opened that may let its reader in. The user counts as known there,
 * unless the address was read where nobody knows them. `tab` is the page whose link is followed.
 */
export async function noteSecretAddress(turn: Turn, url: string, tab?: Tab): Promise<void> {
  const browser = getBrowser(turn);
  const open = browser.findSeenTab(turn.threadId);
  const source = tab ?? ((await findLink(open, url)) ? open : undefined);
  const isPublic =
    source && (isSearchEngine(source.url) || !(await browser.knownSites.has(source.url)));
  if (!isPublic && hasSecret(url)) browser.knownSites.add(url);
  browser.knownSites.givenAddress = isPublic ? '' : url;
}
