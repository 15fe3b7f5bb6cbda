import { createCardText } from '../../base/texts/translatableText';
import { findAddressText } from '../../integrations/browser/addressText';
import type { Tab } from '../../integrations/browser/tab';
import type { MessageRecord, ToolCall } from '../../wire';
import { requireBot } from '../../workspaces/bots/bots';
import { readBranch } from '../../workspaces/threads/threadContext';
import { requireThread } from '../../workspaces/threads/threads';
import { hasRunUnattended } from '../approvals/earlierRuns';
import { findApprovalSource, requestToolApproval } from '../approvals/requestApproval';
import type { Answer, Turn } from '../turn/turn';
import { getSite } from './browserActionTexts';

const UNATTENDED =
  'This address tells the site a lot that you have put into it, and nobody is here to allow that. Open the page without it, or have the user allow the site in a chat with you.';

/**
 * The tools that return text written by others. Notes and tables of the bot do not count: it
 * could have stored its own address there.
 */
const externalTools = /^(read_mail|github_read|mcp__.+)$/;

const getExternalText = ({ role, text, call, tool }: MessageRecord): string =>
  role === 'user' ? text : call && externalTools.test(call.name) ? (tool?.output ?? '') : '';

/** Returns the texts that the user has written or that the bot has read. */
function readGivenTexts({ w, botId, threadId }: Turn): string[] {
  const { instructions = '', description = '' } = requireBot(w, botId).settings;
  return [instructions, description, ...readBranch(w, threadId).map(getExternalText)];
}

/** Returns whether the bot has composed an address that is in none of the given texts. */
function isComposed(address: string, givenTexts: string[]): boolean {
  const plain = address.replace(/^https?:\/\//i, '').replace(/\/$/, '');
  return !givenTexts.some((text) => text.includes(plain));
}

const isLinkOnPage = (tab: Tab | undefined, url: string): Promise<boolean> =>
  tab?.page
    .locator('a[href]')
    .evaluateAll(
      (all, wanted) => all.some((link) => (link as HTMLAnchorElement).href === wanted),
      url,
    )
    .catch(() => false) ?? Promise.resolve(false);

/**
 * Returns the text that the bot itself has put into an address and that the site would receive.
 * Empty for an address that the bot was given.
 */
const findBotText = (turn: Turn, address: string): string =>
  isComposed(address, readGivenTexts(turn)) ? findAddressText(address) : '';

/** Checking more addresses would block the engine. */
const MAX_CHECKED_ADDRESSES = 1000;

/**
 * Returns whether a text contains an address with text of the bot itself, or too many addresses
 * to check them.
 */
export function hasAddressWithBotText(turn: Turn, text: string): boolean {
  const addresses = new Set(text.match(/https?:\/\/[^\s"\\<>]+/g));
  if (addresses.size > MAX_CHECKED_ADDRESSES) return true;
  const withText = [...addresses].filter((one) => URL.canParse(one) && findAddressText(one));
  if (withText.length === 0) return false;
  const givenTexts = readGivenTexts(turn);
  return withText.some((one) => isComposed(one, givenTexts));
}

/** The allow key for sending text to a site in an address. */
export const getAddressAllowKey = (page: { url: string }): string => `address:${getSite(page)}`;

/**
 * Asks the user, once per site, before the bot sends text to a site in an address that it has
 * composed. This protects against pages that make a bot leak private data.
 */
export async function requestAddressApproval(
  turn: Turn,
  { url, tab }: { url: string; tab: Tab | undefined },
  call: ToolCall,
): Promise<Answer | null> {
  const text = findBotText(turn, url);
  const site = getSite({ url });
  if (
    !text ||
    findApprovalSource(turn, getAddressAllowKey({ url })) ||
    findApprovalSource(turn, `browser:${site}`)
  )
    return null;
  const isSameSite = ({ name, input }: ToolCall) =>
    name === call.name && getSite({ url: String(input.address) }) === site;
  if (hasRunUnattended(turn, isSameSite) || (await isLinkOnPage(tab, url))) return null;
  if (requireThread(turn.w, turn.threadId).settings.automation) throw new Error(UNATTENDED);
  const card = {
    ...createCardText(
      turn.w,
      { text: 'Open {site} with this in the link?', values: { site } },
      text,
    ),
    tool: call.name,
    opens: getAddressAllowKey({ url }),
  };
  return { ...requestToolApproval(turn, card), call };
}
