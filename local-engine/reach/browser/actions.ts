/*
 * Turns each message from a watching person's window into a step on the browser. Messages about
 * pictures and control are settled first, since they must work for somebody who has no control.
 * The rest is looked up by its type in two tables: one works on the bot's browser as a whole and
 * asks only that no other person holds it, the other needs the running browser and a sender in
 * control.
 */
import type { Input } from '../../base/http/input';
import { BadInput, Refusal } from '../../base/http/refusal';
import { type BotBrowser, DESKTOP } from './botBrowser';
import type { OpenBrowser, Size } from './openBrowser';
import { openPage, readAddress } from './openPage';
import { readPersonInput } from './personInput';
import type { Viewer } from './viewer';

const PHONE: Size = { width: 390, height: 844 };
const ANSWERS_WITHIN = 12_000;
/**
 * With 'commit' a navigation counts as done once the answer has arrived and the document begins,
 * so a slow page does not hold up the person.
 */
const soon = { waitUntil: 'commit', timeout: ANSWERS_WITHIN } as const;

const held = (text: string) => new Refusal(409, 'held_elsewhere', text);

/**
 * Limits first and rounds last: a width of 3000 becomes 2560, 100 becomes 240, and 799.6 becomes
 * 800.
 */
const clamp = (value: number, least: number, most: number) =>
  Math.round(Math.min(most, Math.max(least, value)));

/** A page that is much too small or too large for its window is no help to anybody. */
export const readSize = (width: number, height: number): Size => ({
  width: clamp(width, 240, 2560),
  height: clamp(height, 150, 1600),
});

/** What everybody may do who watches, unless another person has the browser. */
const ofViewers: Record<string, (browser: BotBrowser, input: Input) => Promise<void>> = {
  resize: (browser, input) =>
    browser.resize(readSize(input.number('width'), input.number('height'))),
  viewport: async (browser, input) => {
    const setting = input.record('setting');
    // The size of the window follows by itself.
    if (setting.oneOf('mode', ['fill', 'preset']) === 'fill') return;
    const isPhone = setting.oneOf('preset', ['phone', 'desktop']) === 'phone';
    // DESKTOP is passed as the same object because lend compares sizes by identity; an equal copy
    // would make it resize again.
    await browser.resize(isPhone ? PHONE : DESKTOP);
  },
  restart: (browser) => browser.restart(),
};

/** What only the one does who has the browser in hand. */
const ofHolder: Record<string, (browser: OpenBrowser, input: Input) => unknown> = {
  dialog: async ({ active }, input) => {
    const answer = input.optionalText('promptText', { max: 4096, mayBeBlank: true });
    if (input.flag('accept')) await active.dialog?.accept(answer);
    else await active.dialog?.dismiss();
  },
  select_choose: ({ active }, input) =>
    active.choose(input.text('id'), input.number('index', -1, 499)),
  // Whoever presses these sees in the picture what comes of it.
  back: ({ active }) => active.page.goBack(soon).catch(() => {}),
  forward: ({ active }) => active.page.goForward(soon).catch(() => {}),
  reload: ({ active }) => active.reload(soon).catch(() => {}),
  navigate: (browser, input) => {
    const url = readAddress(input.text('url', { max: 8192 }));
    return openPage(browser, browser.active, { url, within: ANSWERS_WITHIN });
  },
  'tab-new': async (browser, input) => {
    // The address is read before the tab opens, so one that is refused leaves no empty tab behind.
    // Without an address the new tab simply stays as it opens.
    const typed = input.optionalText('url', { max: 8192 });
    const url = typed && readAddress(typed);
    const tab = await browser.openTab();
    if (url) await openPage(browser, tab, { url, within: ANSWERS_WITHIN });
  },
  'tab-select': async (browser, input) => {
    const tab = browser.find(input.text('tabId'));
    if (tab) await browser.show(tab);
  },
  'tab-close': async (browser, input) => {
    const tab = browser.find(input.text('tabId'));
    if (tab) await browser.closePage(tab.page);
  },
  input_mouse: ({ active }, input) => active.press(readPersonInput(input)),
  input_keyboard: ({ active }, input) => active.press(readPersonInput(input)),
  // All events are read before the first is pressed, so one bad event stops the whole batch.
  input_batch: ({ active }, input) =>
    active.press(...input.records('events', 64).map((event) => readPersonInput(event))),
};

/** Does what a person wants who watches the browser. */
export async function act(browser: BotBrowser, viewer: Viewer, input: Input): Promise<void> {
  const type = input.text('type');
  const { held: isHeld, owned, controlling } = browser.control.describe(viewer.id);
  if (type === 'ack') return viewer.confirm(input.number('seq'));
  if (type === 'release') return browser.control.release(viewer.id);
  if (type === 'take') {
    if (browser.control.take(viewer.id)) return;
    throw held('A person in another window is in control.');
  }
  const [forViewers, forHolder] = [ofViewers[type], ofHolder[type]];
  if (forViewers) {
    // Being held includes being held by the sender, hence the second test.
    if (isHeld && !owned) throw held('A person in another window is in control.');
    return forViewers(browser, input);
  }
  if (!forHolder) throw new BadInput('type', 'is no action of the browser');
  // Right after a take this can still refuse, until the bot's interrupted step has ended.
  if (!controlling) throw held('Take control first.');
  await forHolder(await browser.open(), input);
}
