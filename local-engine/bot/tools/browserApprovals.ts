import { hashOf } from '../../base/ids';
import type { TextValues } from '../../base/texts/language';
import { createCardText, type TextLine } from '../../base/texts/translatableText';
import { getDialogText } from '../../integrations/browser/browserEvents';
import { parseAddress } from '../../integrations/browser/openPage';
import {
  type FormField,
  getDeedKind,
  mayOrder,
  type Press,
  readFileReceivers,
  readLinkPress,
  readPress,
  shortenLabel,
  submitsData,
} from '../../integrations/browser/press';
import { readPrices } from '../../integrations/browser/prices';
import { hasOrderAddress, isOrderLink } from '../../integrations/browser/requestEffect';
import { isOrderLabel } from '../../integrations/browser/sensitiveLabels';
import type { Tab } from '../../integrations/browser/tab';
import { isPasswordText } from '../../integrations/browser/typedTexts';
import { getBrowserAccess } from '../../sharing/loan';
import type { CardRecord, ToolCall } from '../../wire';
import { createVaultMask, hideVaultValues } from '../../workspaces/vault/secrets';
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
  /** The addresses of the sites that get the data. */
  receivers: string[];
}

interface Question {
  text: string;
  values: TextValues;
  lines?: TextLine[];
  receivers: string[];
  /** What must stay the same until the action, if it is less than the lines. */
  compared?: unknown;
}

function makeApproval(
  { w }: Turn,
  { text, values, lines = [], receivers, compared = lines }: Question,
): BrowserApproval {
  const wish = hashOf(JSON.stringify([text, values, compared]));
  return { ...createCardText(w, { text, values }, ...lines), wish, receivers };
}

/** Checks whether an action needs approval. Returns null if it sends nothing. */
export type ReadApproval = (turn: Turn, tab: Tab, input: Fields) => Promise<BrowserApproval | null>;

type CardContent = Pick<Question, 'lines' | 'compared'>;

/** Names the page, and every other site that gets the data. */
function makePressApproval(
  turn: Turn,
  tab: Tab,
  press: Press,
  content: CardContent,
): BrowserApproval {
  const { receivers } = press;
  const label = shortenLabel(hideVaultValues(turn.w, press.label));
  const sites = [getSite(tab), ...receivers.map((url) => getSite({ url }))].filter(Boolean);
  const [site = '', ...others] = new Set(sites);
  const receiver = others.join(', ');
  const question = { ...content, receivers };
  if (!label) {
    const values = { site: receiver || site };
    return makeApproval(turn, { ...question, text: 'Send this to {site}?', values });
  }
  const text = receiver
    ? 'Press “{label}” on {site} and send this to {receiver}?'
    : 'Press “{label}” on {site}?';
  return makeApproval(turn, { ...question, text, values: { label, site, receiver } });
}

/** Lists the prices, and what the bot and the form send. */
async function readContent(
  turn: Turn,
  { tab, input, press }: { tab: Tab; input: Fields; press: Press },
): Promise<CardContent> {
  const prices = await readPrices(await tab.findElement(input.ref), mayOrder(press));
  const fields = [...(press.form?.fields ?? [])];
  if (press.typedField) {
    const { name, isPassword } = press.typedField;
    const text = String(input.text ?? '');
    fields.push([name, isPassword && isPasswordText(text) ? '••••' : text]);
  }
  const replacedRef = press.typedField ? input.ref : undefined;
  const others = await getBrowser(turn).typedTexts.readUnshown(tab, fields, replacedRef);
  const hide = createVaultMask(turn.w);
  const format = ([name, value]: FormField) => formatField(hide(name), hide(value));
  const typed: TextLine[] = [
    ...[...fields, ...others.fields].map(format),
    ...others.earlier.map((field) => ({
      text: 'Entered earlier: {text}',
      values: { text: format(field) },
    })),
  ];
  return {
    lines: [...prices.lines, ...typed],
    compared: [prices.compared, typed],
  };
}

/**
 * On a shop page with an open WebSocket, a click may send an order that the browser cannot hold
 * back.
 */
const mayOrderByWebSocket = (tab: Tab, press: Press): boolean =>
  tab.hasOpenWebSocket && hasOrderAddress(tab) && getDeedKind(press) === 'press';

/**
 * Whether a press only sends a saved login back to its site. The user has agreed to that by lending
 * the login to the bot.
 */
function isSigningIn(turn: Turn, tab: Tab, press: Press): boolean {
  const { filledLogin: login } = tab;
  if (!login || !press.form || press.typedField || press.labels.some(isOrderLabel)) return false;
  if (getBrowserAccess(turn.w, turn.botId) !== 'act') return false;
  if (getBrowser(turn).typedTexts.hasOpen(tab)) return false;
  const isOwn = ([, value]: FormField) =>
    /^(?:••••|on)$/.test(value) || login.texts.includes(value);
  const isOwnSite = (url: string) => new URL(url).origin === login.origin;
  return press.form.fields.every(isOwn) && press.receivers.every(isOwnSite);
}

/**
 * Creates the check for a click, or for typed text that is sent with Enter. The action always
 * needs approval if the bot itself says that it sends something.
 */
export const readPressApproval =
  (isTyped: boolean): ReadApproval =>
  async (turn, tab, input) => {
    if (isTyped && input.enter !== true) return null;
    const press = await readPress(await tab.findElement(input.ref), isTyped);
    if (isSigningIn(turn, tab, press)) return null;
    if (input.sends !== true && !submitsData(press) && !mayOrderByWebSocket(tab, press))
      return null;
    return makePressApproval(turn, tab, press, await readContent(turn, { tab, input, press }));
  };

/** Asks for approval if the page links to the address with a text such as "Order" or "Pay". */
const readLinkApproval: ReadApproval = async (turn, tab, { address }) => {
  const url = parseAddress(String(address ?? ''));
  const press = await readLinkPress(tab.page, url);
  return press && submitsData(press) ? makePressApproval(turn, tab, press, { lines: [url] }) : null;
};

export const readUploadApproval: ReadApproval = async (turn, tab, { file }) => {
  if (!tab.fileField) return null;
  const receivers = await readFileReceivers(tab.fileField);
  const sites = new Set(receivers.map((url) => getSite({ url })));
  return makeApproval(turn, {
    text: 'Upload the file “{file}” to {site}?',
    values: { file: String(file), site: [...sites].join(', ') },
    receivers,
  });
};

export const readDialogApproval: ReadApproval = async (turn, tab, { accept, text }) => {
  if (!tab.dialog || accept !== true) return null;
  const lines = [getDialogText(tab.dialog), String(text ?? '')].filter(Boolean);
  return makeApproval(turn, {
    text: 'Say yes to a question from {site}?',
    values: { site: getSite(tab) },
    lines,
    receivers: [tab.url],
  });
};

export const getSiteAllowKey = (tab: { url: string }): string => `browser:${getSite(tab)}`;

/** Returns the allow key of the first site where the bot must ask, or undefined. */
const findKeyToAsk = (turn: Turn, receivers: string[]): string | undefined =>
  receivers
    .map((url) => getSiteAllowKey({ url }))
    .find((allowKey) => !findApprovalSource(turn, allowKey));

/**
 * Returns whether the user has agreed to an action before: the bot may do anything on all sites that
 * get its data, or signs in with a login that it may use.
 */
export async function isAllowedBefore(turn: Turn, tab: Tab, input: Fields): Promise<boolean> {
  if (!input.ref) return findKeyToAsk(turn, [tab.url]) === undefined;
  const press = await readPress(await tab.findElement(input.ref), input.enter === true);
  return isSigningIn(turn, tab, press) || findKeyToAsk(turn, press.receivers) === undefined;
}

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
  return approval ? requestBrowserApproval(turn, approval, call) : null;
}

function requestBrowserApproval(
  turn: Turn,
  { receivers, ...card }: BrowserApproval,
  call: ToolCall,
): Answer | null {
  if (getBrowserAccess(turn.w, turn.botId) !== 'act') throw new Error(READ_ONLY);
  const allowKey = findKeyToAsk(turn, receivers) ?? getSiteAllowKey({ url: receivers[0] ?? '' });
  return requestCallApproval(turn, { ...card, tool: call.name, allowKey }, call);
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
  const approval = makeApproval(turn, {
    text: 'Send this to {site}?',
    values: { site: getSite({ url }) },
    lines: [url],
    receivers: [url],
  });
  return requestBrowserApproval(turn, approval, call);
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
  if (!approval || !findKeyToAsk(turn, approval.receivers)) return;
  if (approval.wish === agreed?.wish) return;
  throw new Error('The page has changed since the user was asked. Look at it and try again.');
}
