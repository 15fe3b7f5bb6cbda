import { cardWords } from '../../base/words/wording';
import { findBot } from '../../homes/bots/bots';
import { readBranch } from '../../homes/threads/history';
import { findThread } from '../../homes/threads/threads';
import { carriedText } from '../../reach/browser/carriedText';
import type { Tab } from '../../reach/browser/tab';
import type { MessageRecord, ToolCall } from '../../wire';
import { askForCard, whoAllows } from '../asking/permission';
import { ranBefore } from '../asking/ranBefore';
import type { Answer, Turn } from '../turn/turn';
import { siteOf } from './browserDeeds';

const ALONE =
  'This address tells the site much that you have put into it, and nobody is here to allow that. Open the page without it, or let the user allow the site in a chat with you.';

/** These bring what others have written. What a bot keeps itself may hold an address of its own. */
const bringsAddresses = /^(read_mail|github_read|mcp__.+)$/;

const wordsOf = ({ role, text, call, tool }: MessageRecord): string =>
  role === 'user' ? text : call && bringsAddresses.test(call.name) ? (tool?.output ?? '') : '';

/** Whether a bot has an address from the person or from what it has read, and has not made it. */
function isGiven({ w, botId, threadId }: Turn, address: string): boolean {
  const { instructions = '', description = '' } = findBot(w, botId).settings;
  const plain = address.replace(/^https?:\/\//i, '').replace(/\/$/, '');
  const given = [instructions, description, ...readBranch(w, threadId).map(wordsOf)];
  return given.some((text) => text.includes(plain));
}

const isLink = (tab: Tab | undefined, url: string): Promise<boolean> =>
  tab?.page
    .locator('a[href]')
    .evaluateAll(
      (all, wanted) => all.some((link) => (link as HTMLAnchorElement).href === wanted),
      url,
    )
    .catch(() => false) ?? Promise.resolve(false);

/** What an address would tell its site that the bot itself has put into it. */
export const ownTextIn = (turn: Turn, address: string): string =>
  isGiven(turn, address) ? '' : carriedText(address);

/** Under which name it is kept that a site may learn what a bot puts into addresses. */
export const addressKeyOf = (page: { url: string }): string => `address:${siteOf(page)}`;

/** Asks, once for each site, before a bot tells it much by an address of its own making. */
export async function askForAddress(
  turn: Turn,
  { url, tab }: { url: string; tab: Tab | undefined },
  call: ToolCall,
): Promise<Answer | null> {
  const text = ownTextIn(turn, url);
  const site = siteOf({ url });
  if (!text || whoAllows(turn, addressKeyOf({ url })) || whoAllows(turn, `browser:${site}`))
    return null;
  const isThere = ({ name, input }: ToolCall) =>
    name === call.name && siteOf({ url: String(input.address) }) === site;
  if (ranBefore(turn, isThere) || (await isLink(tab, url))) return null;
  if (findThread(turn.w, turn.threadId).settings.automation) throw new Error(ALONE);
  const card = {
    ...cardWords(turn.w, { text: 'Tell {site} this by its address?', values: { site } }, text),
    tool: call.name,
    opens: addressKeyOf({ url }),
  };
  return { ...askForCard(turn, card), call };
}
