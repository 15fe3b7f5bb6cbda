import { hashOf } from '../../base/ids';
import type { TextValues } from '../../base/words/language';
import { cardWords } from '../../base/words/wording';
import { readAddress } from '../../reach/browser/openPage';
import { type Press, readPress, sendsAway, sequelOf } from '../../reach/browser/sending';
import { ordersByName, placesOrder } from '../../reach/browser/sentRequest';
import type { Tab } from '../../reach/browser/tab';
import { browserRight } from '../../sharing/loan';
import type { CardRecord, ToolCall } from '../../wire';
import { askForCall, whoAllows } from '../asking/permission';
import type { Answer, Turn } from '../turn/turn';
import { askForAddress } from './addressWish';
import { siteOf } from './browserDeeds';
import { browserOf } from './browserSteps';

type Fields = Record<string, unknown>;

/** What the user is asked before something leaves through the browser. */
export interface Wish {
  title: string;
  subtitle: string;
  /** The same in no language: a yes may come from another device, which reads in its own. */
  wish: string;
}

function makeWish({ w }: Turn, text: string, values: TextValues, subtitle = ''): Wish {
  const wish = hashOf(JSON.stringify([text, values, subtitle]));
  return { ...cardWords(w, { text, values }, subtitle), wish };
}

/** Gives nothing when the action only reads. */
export type ReadWish = (turn: Turn, tab: Tab, input: Fields) => Promise<Wish | null>;

function wishToPress(turn: Turn, tab: Tab, label: string, subtitle: string): Wish {
  const text = label ? 'Press “{label}” on {site}?' : 'Send this to {site}?';
  return makeWish(turn, text, { label, site: siteOf(tab) }, subtitle);
}

/** Where people order, a page with a line of its own may send an order that nobody could hold back. */
const mayOrderUnseen = (tab: Tab, press: Press): boolean =>
  tab.hasLine && ordersByName(tab) && sequelOf(press) === 'anything';

/** A press, or Enter after typed text. What a bot itself calls sending is sending. */
export const pressWish =
  (isTyped: boolean): ReadWish =>
  async (turn, tab, input) => {
    if (isTyped && input.enter !== true) return null;
    const press = await readPress(await tab.findTarget(input.ref), isTyped);
    if (input.sends !== true && !sendsAway(press) && !mayOrderUnseen(tab, press)) return null;
    const fields = press.form?.fields ?? [];
    const typed = isTyped ? [['', String(input.text ?? '')]] : [];
    const lines = [...fields, ...typed].map(([label, value]) =>
      label ? `${label}: ${value}` : value,
    );
    return wishToPress(turn, tab, press.label, lines.join('\n'));
  };

/** An address that the page offers under words that order or pay. */
const openWish: ReadWish = async (turn, tab, { address }) => {
  const links = tab.page.locator('a[href]');
  const url = readAddress(String(address ?? ''));
  const place = await links.evaluateAll(
    (all, wanted) => all.findIndex((link) => (link as HTMLAnchorElement).href === wanted),
    url,
  );
  if (place < 0) return null;
  const press = await readPress(links.nth(place), false);
  if (!sendsAway(press)) return null;
  return wishToPress(turn, tab, press.label, url);
};

export const fileWish: ReadWish = async (turn, tab, { file }) =>
  makeWish(turn, 'Give the file “{file}” to {site}?', { file: String(file), site: siteOf(tab) });

export const dialogWish: ReadWish = async (turn, tab, { accept, text }) => {
  if (!tab.dialog || accept !== true) return null;
  const subtitle = [tab.dialog.message(), text].filter(Boolean).join('\n');
  return makeWish(turn, 'Say yes to a question of {site}?', { site: siteOf(tab) }, subtitle);
};

export const allowKeyOf = (tab: { url: string }): string => `browser:${siteOf(tab)}`;

const LOOKS_ONLY =
  'Nothing was sent: whoever lends you lets you only look at pages. Tell the user so.';

/** Asks the user, unless the page is no longer the one that the bot has seen: then nothing will be
 * done in it anyway. */
export async function askForWish(
  turn: Turn,
  readWish: ReadWish,
  call: ToolCall,
): Promise<Answer | null> {
  const tab = browserOf(turn).findSeen(turn.threadId);
  // What is gone cannot be asked about; the step itself says so.
  const wish = tab && (await readWish(turn, tab, call.input).catch(() => null));
  return wish ? askAbout(turn, wish, tab, call) : null;
}

function askAbout(turn: Turn, wish: Wish, page: { url: string }, call: ToolCall): Answer | null {
  if (browserRight(turn.w, turn.botId) !== 'act') throw new Error(LOOKS_ONLY);
  return askForCall(turn, { ...wish, tool: call.name, allowKey: allowKeyOf(page) }, call);
}

/** Asks before an address is opened that buys something, that the page offers under such words, or that
 * tells the site what the bot knows. */
export async function askToOpen(turn: Turn, address: string, call: ToolCall) {
  const url = readAddress(address);
  if (!placesOrder(url)) {
    const tab = browserOf(turn).findSeen(turn.threadId);
    return (await askForWish(turn, openWish, call)) ?? askForAddress(turn, { url, tab }, call);
  }
  const wish = makeWish(turn, 'Send this to {site}?', { site: siteOf({ url }) }, url);
  return askAbout(turn, wish, { url }, call);
}

/** Pages change while people decide: only what they have seen is done. */
export async function needSameWish(
  turn: Turn,
  readWish: ReadWish,
  { tab, input, agreed }: { tab: Tab; input: Fields; agreed?: CardRecord },
): Promise<void> {
  const wish = await readWish(turn, tab, input);
  if (!wish || whoAllows(turn, allowKeyOf(tab))) return;
  if (wish.wish === agreed?.wish) return;
  throw new Error('The page has changed since the user was asked. Look at it and try again.');
}
