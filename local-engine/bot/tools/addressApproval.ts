import { createCardText } from '../../base/texts/translatableText';
import { decodeAddress, findAddressText } from '../../integrations/browser/addressText';
import { evaluateIsolated } from '../../integrations/browser/evaluateIsolated';
import { PAGE_TIMEOUT_MS } from '../../integrations/browser/readPage';
import type { Tab } from '../../integrations/browser/tab';
import type { MessageRecord, ToolCall } from '../../wire';
import { requireBot } from '../../workspaces/bots/bots';
import { readBranch } from '../../workspaces/threads/threadContext';
import { requireThread } from '../../workspaces/threads/threads';
import { hasRunUnattended } from '../approvals/earlierRuns';
import { findApprovalSource, requestToolApproval } from '../approvals/requestApproval';
import type { Answer, Turn } from '../turn/turn';
import { getSite } from './browserActionTexts';
import { findAddresses, listTexts } from './findAddresses';

const UNATTENDED =
  'This address tells the site a lot that you have put into it, and nobody is here to allow that. Open the page without it, or have the user allow the site in a chat with you.';

/**
 * The tools that return text written by others. Notes and tables of the bot do not count: it
 * could have stored its own address there.
 */
const externalTools = /^(read_mail|github_read|mcp__.+)$/;

interface Writing {
  text: string;
  isByBot: boolean;
}

/** Returns what was written in a conversation by the bot and by others, oldest first. */
function readWritings({ w, botId, threadId }: Turn): Writing[] {
  const { instructions = '', description = '' } = requireBot(w, botId).settings;
  const readMessage = ({ role, text, call, tool }: MessageRecord): Writing[] => {
    const output = call && externalTools.test(call.name) ? (tool?.output ?? '') : '';
    return [
      { text, isByBot: role !== 'user' },
      { text: listTexts(call?.input).join('\n'), isByBot: true },
      { text: output, isByBot: false },
    ];
  };
  return [
    { text: `${instructions}\n${description}`, isByBot: false },
    ...readBranch(w, threadId).flatMap(readMessage),
  ];
}

const normalize = (text: string): string =>
  decodeAddress(text)
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '');

/** Returns whether the bot has composed an address, which means that nobody wrote it before. */
function isComposed(address: string, writings: Writing[]): boolean {
  const plain = decodeAddress(address.replace(/^https?:\/\//i, '').replace(/\/$/, ''));
  const given = writings.findIndex(
    ({ text, isByBot }) => !isByBot && decodeAddress(text).includes(plain),
  );
  // A service may repeat a text of the bot with other capitals or punctuation.
  const isByBot = writings
    .slice(0, Math.max(given, 0))
    .some((one) => one.isByBot && normalize(one.text).includes(normalize(plain)));
  return given < 0 || isByBot;
}

/** Runs inside the page. */
function hasLink(root: Element | ShadowRoot, url: string): boolean {
  return [...root.querySelectorAll('*')].some(
    (element) =>
      (element.matches('a[href]') && (element as HTMLAnchorElement).href === url) ||
      (element.shadowRoot !== null && hasLink(element.shadowRoot, url)),
  );
}

const isLinkOnPage = async (tab: Tab | undefined, url: string): Promise<boolean> =>
  tab !== undefined &&
  evaluateIsolated(tab.page.locator(':root'), hasLink, url, { timeout: PAGE_TIMEOUT_MS }).catch(
    () => false,
  );

/**
 * Returns the text that the bot itself has put into an address and that the site would receive.
 * Empty for an address that the bot was given.
 */
function findBotText(turn: Turn, address: string): string {
  const text = findAddressText(address);
  return text && isComposed(address, readWritings(turn)) ? text : '';
}

/**
 * Returns whether a tool would send a text of the bot itself to an address, or has too many
 * addresses to check them.
 */
export function hasAddressWithBotText(turn: Turn, input: Record<string, unknown>): boolean {
  const addresses = findAddresses(input);
  if (!addresses) return true;
  const withText = addresses.filter(findAddressText);
  if (withText.length === 0) return false;
  const writings = readWritings(turn);
  return withText.some((one) => isComposed(one, writings));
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
