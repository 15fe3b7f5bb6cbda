import { shortenText } from '../../../src/engine/shortenText';
import type { BotBrowser } from '../../integrations/browser/botBrowser';
import type { Press } from '../../integrations/browser/page/describePress';
import { normalizeSpaces } from '../../integrations/browser/page/dom';
import { isSignInHeading, saysSignIn } from '../../integrations/browser/sensitiveLabels';
import type { Tab } from '../../integrations/browser/tab';
import { describePlace } from './pressDetails';

/** How much a card says of what was pressed before, such as whom the bot wanted to follow. */
const MAX_PRESSED = 200;
/** How many of them it names. */
const MAX_PRESSES = 10;

/** Returns what a card says of a press if its site asks to sign in for it. It is empty if that is all it does. */
export function describeWish({ title, url }: Tab, press: Press, label: string): string {
  const isSignIn = (one: string) => saysSignIn(one) && isSignInHeading(one, new URL(url), false);
  // Such as "My account" above each page.
  const isForSite = press.isInBar && (press.link || press.isItem);
  if (isForSite || press.labels.some(isSignIn)) return '';
  const { lines, around } = describePlace(press);
  // A page without a title has its address as one.
  const name = url.includes(title) ? '' : title;
  const texts = new Set([label, name, ...around, ...lines].map(normalizeSpaces).filter(Boolean));
  return shortenText([...texts].join(' – '), MAX_PRESSED);
}

/** Call it once a page has answered: it can ask to sign in for what was pressed without a yes. */
export function noteAsked(
  { freePresses }: BotBrowser,
  { freePress, signInLines }: Tab,
  { answered, messages }: { answered: Tab; messages: string[] },
): void {
  const { title, url, dialog, text } = answered;
  const said = [title, url.replace(/[?#].*/, ''), dialog?.message() ?? '', ...messages];
  const lines = new Map<string, number>();
  for (const line of [...said, ...text.split('\n')].filter(saysSignIn)) {
    const words = line.replace(/\[\w+ /g, '[');
    lines.set(words, (lines.get(words) ?? 0) + 1);
  }
  answered.signInLines = lines;
  if (!freePress) return;
  // Most pages to which a link leads have a link for that themselves.
  const isNew = ([line, count]: [string, number]) =>
    count > (signInLines.get(line) ?? 0) && !(freePress.isLink && /^(?:- )?\[/.test(line));
  if (![...lines].some(isNew)) return;
  for (const site of [...freePress.receivers, url]) {
    const texts = new Set(freePresses.get(site)?.split('\n')).add(freePress.text);
    freePresses.set([site], [...texts].slice(-MAX_PRESSES).join('\n'));
  }
}
