import type { Locator } from 'playwright-core';
import { phrase } from '../../base/words/language';
import { readPress } from '../../reach/browser/sending';
import type { Tab } from '../../reach/browser/tab';
import type { Turn } from '../turn/turn';

/** What each tool does, for the user: with the name of what it touches, and without it. */
const deeds: Record<string, [named: string, nameless: string]> = {
  agent_browser_open: ['Opened {site}', 'Opened {site}'],
  agent_browser_snapshot: ['Read {site}', 'Read {site}'],
  agent_browser_screenshot: ['Took a picture of {site}', 'Took a picture of {site}'],
  agent_browser_click: ['Pressed “{name}” on {site}', 'Pressed something on {site}'],
  agent_browser_type: ['Filled in “{name}” on {site}', 'Filled in a field on {site}'],
  agent_browser_select: ['Chose in “{name}” on {site}', 'Chose something on {site}'],
  agent_browser_press: ['Pressed the key {name} on {site}', 'Pressed a key on {site}'],
  agent_browser_upload: ['Gave the file “{name}” to {site}', 'Gave a file to {site}'],
  agent_browser_dialog: ['Answered a question of {site}', 'Answered a question of {site}'],
  agent_browser_send: ['Sent to {site}', 'Sent to {site}'],
  fill_login: ['Filled in the login on {site}', 'Filled in the login on {site}'],
};
const moved: [string, string] = ['Moved on from {site}', 'Moved on from {site}'];

export const siteOf = ({ url }: Pick<Tab, 'url'>): string =>
  URL.canParse(url) ? new URL(url).host : url;

/** Says what is done and where, never what is written there. */
export function tellDeed(turn: Turn, tool: string, url: string, name = ''): string {
  const site = siteOf({ url });
  const [named, nameless] = deeds[tool] ?? moved;
  return phrase(turn.w, name ? named : nameless, { name, site });
}

/** How the page itself calls a field. */
const nameOfField = (field: Locator): Promise<string> =>
  field.evaluate(
    (element) => {
      const { labels, placeholder, name } = element as HTMLInputElement;
      // biome-ignore lint/performance/useDomNodeTextContent: only what people see is its name
      const label = element.getAttribute('aria-label') || labels?.[0]?.innerText;
      return (label || placeholder || name || '').trim().replace(/\s+/g, ' ').slice(0, 80);
    },
    undefined,
    { timeout: 2000 },
  );

async function readName(tool: string, tab: Tab, input: Record<string, unknown>): Promise<string> {
  if (tool === 'agent_browser_press') return String(input.key ?? '');
  if (tool === 'agent_browser_upload') return String(input.file ?? '');
  if (!input.ref) return '';
  const target = await tab.findTarget(input.ref);
  if (tool !== 'agent_browser_click') return nameOfField(target);
  return (await readPress(target, false)).label;
}

/** The same for a page that is open: the page, not the bot, says what is pressed. */
export const readDeed = async (
  turn: Turn,
  tool: string,
  tab: Tab,
  input: Record<string, unknown>,
): Promise<string> =>
  // What is gone has no name; the step itself fails and says so.
  tellDeed(turn, tool, tab.url, await readName(tool, tab, input).catch(() => ''));
