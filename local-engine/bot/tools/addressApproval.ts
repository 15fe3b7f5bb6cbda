import { domainToUnicode } from 'node:url';
import { createPacer } from '../../base/letOthersPass';
import { createCardText } from '../../base/texts/translatableText';
import { decodeAddress, findAddressText } from '../../integrations/browser/addressText';
import { evaluateIsolated } from '../../integrations/browser/evaluateIsolated';
import { PAGE_TIMEOUT_MS } from '../../integrations/browser/readPage';
import type { Tab } from '../../integrations/browser/tab';
import type { MessageRecord, ToolCall } from '../../wire';
import { requireBot } from '../../workspaces/bots/bots';
import { listResponsibleBots } from '../../workspaces/bots/delegatedJobs';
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

/**
 * Returns what the user has written to the bot and to those that have given it the task, also before
 * a summary.
 */
const readUserTexts = ({ w, botId, threadId }: Turn): string[] =>
  listResponsibleBots(w, { botId, threadId }).flatMap((one) => {
    const { instructions = '', description = '' } = requireBot(w, one.botId).settings;
    const messages = w.db.all<{ text: string }>(
      `SELECT record ->> '$.text' AS text FROM messages
        WHERE accountId = ? AND threadId = ? AND record ->> '$.role' = 'user'`,
      w.accountId,
      one.threadId,
    );
    return [instructions, description, ...messages.map(({ text }) => text)];
  });

interface Writing {
  text: string;
  isByBot: boolean;
}

/** Returns what bots and services have written in these conversations, oldest first. */
function readWritings({ w, botId, threadId }: Turn): Writing[] {
  const readMessage = ({ role, text, call, tool }: MessageRecord): Writing[] => {
    const output = call && externalTools.test(call.name) ? (tool?.output ?? '') : '';
    return [
      { text: role === 'user' ? '' : text, isByBot: true },
      { text: listTexts(call?.input).join('\n'), isByBot: true },
      { text: output, isByBot: false },
    ];
  };
  return listResponsibleBots(w, { botId, threadId })
    .toReversed()
    .flatMap((one) => readBranch(w, one.threadId).flatMap(readMessage))
    .filter(({ text }) => text !== '');
}

/**
 * Whoever repeats an address may use other capitals, punctuation or encoding. The dots between words
 * stay: "my.name/is-ann" must not be found in "My name is Ann".
 */
const normalize = (text: string): string =>
  decodeAddress(text)
    .normalize('NFKC')
    .toLowerCase()
    .replace(/\.(?!\S)|[^\p{L}\p{N}.]+/gu, '');

/** Keeps only the addresses in a text. What follows one may be private and does not belong to it. */
const normalizeAddresses = (text: string): string =>
  text
    .split(/\s+/)
    .filter((word) => /[/?]\S/.test(word))
    .map(normalize)
    .join('\n');

/** A service can turn any text of the bot into an address. */
const normalizeBotText = (text: string): string => normalize(text).replaceAll('.', '');

/** Returns an address as others may have written it: browsers convert the names of some hosts. */
function listForms(address: string): string[] {
  const { hostname } = new URL(address);
  const plain = address.replace(/^https?:\/\//i, '');
  return [plain, plain.replace(hostname, domainToUnicode(hostname))].map(normalize);
}

/**
 * Returns whether the bot has composed any of the addresses. The others were given by the user, or
 * by a service before the bot wrote them.
 */
async function hasComposedAddress(turn: Turn, addresses: string[]): Promise<boolean> {
  const pace = createPacer();
  const userText = readUserTexts(turn).map(normalizeAddresses).join('\n');
  const others = addresses
    .map(listForms)
    .filter((forms) => !forms.some((form) => userText.includes(form)));
  if (others.length === 0) return false;
  await pace();
  const writings = readWritings(turn);
  for (const writing of writings) {
    await pace();
    writing.text = (writing.isByBot ? normalizeBotText : normalizeAddresses)(writing.text);
  }
  for (const [address = ''] of others) {
    await pace();
    const botForm = normalizeBotText(address);
    const first = writings.find(({ text, isByBot }) => text.includes(isByBot ? botForm : address));
    if (first?.isByBot !== false) return true;
  }
  return false;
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
async function findBotText(turn: Turn, address: string): Promise<string> {
  const text = findAddressText(address);
  return text && (await hasComposedAddress(turn, [address])) ? text : '';
}

/**
 * Returns whether a tool would send a text of the bot itself to an address, or has too many
 * addresses to check them.
 */
export async function hasAddressWithBotText(
  turn: Turn,
  input: Record<string, unknown>,
): Promise<boolean> {
  const addresses = findAddresses(input);
  if (!addresses) return true;
  const withText = addresses.filter(findAddressText);
  return withText.length > 0 && hasComposedAddress(turn, withText);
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
  const text = await findBotText(turn, url);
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
