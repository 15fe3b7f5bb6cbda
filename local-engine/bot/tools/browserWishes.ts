import { readAddress } from '../../reach/browser/openPage';
import { readPress, sendsAway } from '../../reach/browser/sending';
import type { Tab } from '../../reach/browser/tab';
import { browserRight } from '../../sharing/loan';
import type { CardRecord, ToolCall } from '../../wire';
import { askForCall, whoAllows } from '../asking/permission';
import { phrase } from '../turn/language';
import type { Answer, Turn } from '../turn/turn';
import { siteOf } from './browserDeeds';
import { browserOf } from './browserSteps';

type Fields = Record<string, unknown>;

/** What the user is asked before something leaves through the browser. */
export interface Wish {
  title: string;
  subtitle: string;
}

/** Gives nothing when the action only reads. */
export type ReadWish = (turn: Turn, tab: Tab, input: Fields) => Promise<Wish | null>;

function askToPress({ w }: Turn, tab: Tab, label: string): string {
  const site = siteOf(tab);
  if (!label) return phrase(w, 'Send this to {site}?', { site });
  return phrase(w, 'Press “{label}” on {site}?', { label, site });
}

/** A press, or Enter after typed text. What a bot itself calls sending is sending. */
export const pressWish =
  (isTyped: boolean): ReadWish =>
  async (turn, tab, input) => {
    if (isTyped && input.enter !== true) return null;
    const press = await readPress(await tab.findTarget(input.ref), isTyped);
    if (input.sends !== true && !sendsAway(press)) return null;
    const fields = press.form?.fields ?? [];
    const typed = isTyped ? [['', String(input.text ?? '')]] : [];
    const lines = [...fields, ...typed].map(([label, value]) =>
      label ? `${label}: ${value}` : value,
    );
    return { title: askToPress(turn, tab, press.label), subtitle: lines.join('\n') };
  };

/** An address that the page offers under words that order or pay. */
export const openWish: ReadWish = async (turn, tab, { address }) => {
  const links = tab.page.locator('a[href]');
  const url = readAddress(String(address ?? ''));
  const place = await links.evaluateAll(
    (all, wanted) => all.findIndex((link) => (link as HTMLAnchorElement).href === wanted),
    url,
  );
  if (place < 0) return null;
  const press = await readPress(links.nth(place), false);
  if (!sendsAway(press)) return null;
  return { title: askToPress(turn, tab, press.label), subtitle: url };
};

export const fileWish: ReadWish = async (turn, tab, { file }) => ({
  title: phrase(turn.w, 'Give the file “{file}” to {site}?', {
    file: String(file),
    site: siteOf(tab),
  }),
  subtitle: '',
});

export const dialogWish: ReadWish = async (turn, tab, { accept, text }) => {
  if (!tab.dialog || accept !== true) return null;
  const title = phrase(turn.w, 'Say yes to a question of {site}?', { site: siteOf(tab) });
  return { title, subtitle: [tab.dialog.message(), text].filter(Boolean).join('\n') };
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
  if (!wish) return null;
  if (browserRight(turn.w, turn.botId) !== 'act') throw new Error(LOOKS_ONLY);
  return askForCall(turn, { ...wish, tool: call.name, allowKey: allowKeyOf(tab) }, call);
}

/** Pages change while people decide: only what they have seen is done. */
export async function needSameWish(
  turn: Turn,
  readWish: ReadWish,
  { tab, input, agreed }: { tab: Tab; input: Fields; agreed?: CardRecord },
): Promise<void> {
  const wish = await readWish(turn, tab, input);
  if (!wish || whoAllows(turn, allowKeyOf(tab))) return;
  if (wish.title === agreed?.title && wish.subtitle === agreed.subtitle) return;
  throw new Error('The page has changed since the user was asked. Look at it and try again.');
}
