import { hashOf } from '../../base/ids';
import type { TextValues } from '../../base/texts/language';
import { createCardText, type TextLine } from '../../base/texts/translatableText';
import { getDialogText } from '../../integrations/browser/browserEvents';
import { parseAddress } from '../../integrations/browser/openPage';
import {
  type Press,
  predictOutcome,
  readPress,
  submitsData,
} from '../../integrations/browser/press';
import { hasOrderAddress, isOrderLink } from '../../integrations/browser/requestEffect';
import type { Tab } from '../../integrations/browser/tab';
import { getBrowserAccess } from '../../sharing/loan';
import type { CardRecord, ToolCall } from '../../wire';
import { findApprovalSource, requestCallApproval } from '../approvals/requestApproval';
import type { Answer, Turn } from '../turn/turn';
import { requestAddressApproval } from './addressApproval';
import { getSite } from './browserActionTexts';
import { getBrowser } from './browserSteps';
import { formatField } from './formatArguments';

type Fields = Record<string, unknown>;

/** What the user is asked before the bot sends something through the browser. */
export interface BrowserApproval {
  title: string;
  subtitle: string;
  /**
   * A hash of the question that does not depend on the language. The user may approve on a device
   * with another language.
   */
  wish: string;
}

function makeApproval(
  { w }: Turn,
  text: string,
  values: TextValues,
  lines: TextLine[] = [],
): BrowserApproval {
  const hash = hashOf(JSON.stringify([text, values, lines]));
  return { ...createCardText(w, { text, values }, ...lines), wish: hash };
}

/** Checks whether an action needs approval. Returns null if it sends nothing. */
export type ReadApproval = (turn: Turn, tab: Tab, input: Fields) => Promise<BrowserApproval | null>;

function makePressApproval(turn: Turn, tab: Tab, label: string, lines: string[]): BrowserApproval {
  const text = label ? 'Press “{label}” on {site}?' : 'Send this to {site}?';
  return makeApproval(turn, text, { label, site: getSite(tab) }, lines);
}

/**
 * On a shop page with an open WebSocket, a click may send an order that the browser cannot hold
 * back.
 */
const mayOrderByWebSocket = (tab: Tab, press: Press): boolean =>
  tab.hasOpenWebSocket && hasOrderAddress(tab) && predictOutcome(press) === 'anything';

/**
 * Creates the check for a click, or for typed text that is sent with Enter. The action always
 * needs approval if the bot itself says that it sends something.
 */
export const readPressApproval =
  (isTyped: boolean): ReadApproval =>
  async (turn, tab, input) => {
    if (isTyped && input.enter !== true) return null;
    const press = await readPress(await tab.findElement(input.ref), isTyped);
    if (input.sends !== true && !submitsData(press) && !mayOrderByWebSocket(tab, press))
      return null;
    const lines = (press.form?.fields ?? []).map(([name, value]) => formatField(name, value));
    if (press.typedField) {
      const { name, isPassword } = press.typedField;
      lines.push(formatField(name, isPassword ? '••••' : String(input.text ?? '')));
    }
    return makePressApproval(turn, tab, press.label, lines);
  };

/** Asks for approval if the page links to the address with a text such as "Order" or "Pay". */
const readLinkApproval: ReadApproval = async (turn, tab, { address }) => {
  const links = tab.page.locator('a[href]');
  const url = parseAddress(String(address ?? ''));
  const index = await links.evaluateAll(
    (all, wanted) => all.findIndex((link) => (link as HTMLAnchorElement).href === wanted),
    url,
  );
  if (index < 0) return null;
  const press = await readPress(links.nth(index), false);
  if (!submitsData(press)) return null;
  return makePressApproval(turn, tab, press.label, [url]);
};

export const readUploadApproval: ReadApproval = async (turn, tab, { file }) =>
  makeApproval(turn, 'Upload the file “{file}” to {site}?', {
    file: String(file),
    site: getSite(tab),
  });

export const readDialogApproval: ReadApproval = async (turn, tab, { accept, text }) => {
  if (!tab.dialog || accept !== true) return null;
  const lines = [getDialogText(tab.dialog), String(text ?? '')].filter(Boolean);
  return makeApproval(turn, 'Say yes to a question from {site}?', { site: getSite(tab) }, lines);
};

export const getSiteAllowKey = (tab: { url: string }): string => `browser:${getSite(tab)}`;

const READ_ONLY = 'Nothing was sent: your owner only lets you look at pages. Tell the user so.';

/**
 * Asks the user to approve an action. Does nothing if the page has changed since the bot read it,
 * because the action will not run then.
 */
export async function requestActionApproval(
  turn: Turn,
  readApproval: ReadApproval,
  call: ToolCall,
): Promise<Answer | null> {
  const tab = getBrowser(turn).findSeenTab(turn.threadId);
  // An error is ignored here: if the element no longer exists, the step itself fails and reports
  // it.
  const approval = tab && (await readApproval(turn, tab, call.input).catch(() => null));
  return approval ? requestBrowserApproval(turn, approval, tab, call) : null;
}

function requestBrowserApproval(
  turn: Turn,
  approval: BrowserApproval,
  page: { url: string },
  call: ToolCall,
): Answer | null {
  if (getBrowserAccess(turn.w, turn.botId) !== 'act') throw new Error(READ_ONLY);
  return requestCallApproval(
    turn,
    { ...approval, tool: call.name, allowKey: getSiteAllowKey(page) },
    call,
  );
}

/**
 * Asks the user before the bot opens an address if this could place an order or send private text
 * to the site.
 */
export async function requestOpenApproval(turn: Turn, address: string, call: ToolCall) {
  const url = parseAddress(address);
  if (!isOrderLink(url)) {
    const tab = getBrowser(turn).findSeenTab(turn.threadId);
    return (
      (await requestActionApproval(turn, readLinkApproval, call)) ??
      requestAddressApproval(turn, { url, tab }, call)
    );
  }
  const approval = makeApproval(turn, 'Send this to {site}?', { site: getSite({ url }) }, [url]);
  return requestBrowserApproval(turn, approval, { url }, call);
}

/**
 * Throws if the page has changed so that the action is no longer the one that the user has
 * approved.
 */
export async function requireSameApproval(
  turn: Turn,
  readApproval: ReadApproval,
  { tab, input, agreed }: { tab: Tab; input: Fields; agreed?: CardRecord },
): Promise<void> {
  const approval = await readApproval(turn, tab, input);
  if (!approval || findApprovalSource(turn, getSiteAllowKey(tab))) return;
  if (approval.wish === agreed?.wish) return;
  throw new Error('The page has changed since the user was asked. Look at it and try again.');
}
