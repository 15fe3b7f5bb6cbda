/*
 * Carries out what a viewer asks for, by the `type` of its message. `runViewerAction` answers
 * `ack`, `release` and `take` itself and looks up other types in two tables. Actions in the first
 * table work on the `BotBrowser` and are refused only while another viewer holds control. Those in
 * the second get the result of `browser.open()` and need the asking viewer to be in control. Each
 * action reads its own fields from the input, so these are checked only after the question of
 * control is settled.
 */
import { ApiError, BadInput } from '../../base/http/apiError';
import type { Input } from '../../base/http/input';
import { type BotBrowser, DESKTOP } from './botBrowser';
import type { OpenBrowser, ViewportSize } from './openBrowser';
import { openPage, parseAddress } from './openPage';
import { parsePersonInput } from './personInput';
import type { Viewer } from './viewer';

const PHONE: ViewportSize = { width: 390, height: 844 };
const NAVIGATION_TIMEOUT_MS = 12_000;
/**
 * With `commit`, Playwright stops waiting once the new document starts to load, so a slow page
 * does not hold up the action until it is complete.
 */
const navigationOptions = { waitUntil: 'commit', timeout: NAVIGATION_TIMEOUT_MS } as const;

const controlConflict = (text: string) => new ApiError(409, 'held_elsewhere', text);

const clamp = (value: number, min: number, max: number) =>
  Math.round(Math.min(max, Math.max(min, value)));

/**
 * Sizes outside the limits are moved to the nearest one instead of being refused: 100 x 2000
 * becomes 240 x 1600. The limits are whole numbers, so rounding cannot lead out of the range.
 */
export const clampViewportSize = (width: number, height: number): ViewportSize => ({
  width: clamp(width, 240, 2560),
  height: clamp(height, 150, 1600),
});

/** Actions that every viewer may use unless another person controls the browser. */
const viewerActions: Record<string, (browser: BotBrowser, input: Input) => Promise<void>> = {
  resize: (browser, input) =>
    browser.resize(clampViewportSize(input.number('width'), input.number('height'))),
  viewport: async (browser, input) => {
    const setting = input.record('setting');
    // In "fill" mode the client measures the available space and sends `resize` itself.
    if (setting.oneOf('mode', ['fill', 'preset']) === 'fill') return;
    const isPhone = setting.oneOf('preset', ['phone', 'desktop']) === 'phone';
    await browser.resize(isPhone ? PHONE : DESKTOP);
  },
  restart: (browser) => browser.restart(),
};

const controllerActions: Record<string, (browser: OpenBrowser, input: Input) => unknown> = {
  // The text is read before the choice, so an invalid one is also refused when the dialog is
  // dismissed. If no dialog is open any more, nothing happens.
  dialog: async ({ active }, input) => {
    const promptText = input.optionalText('promptText', { max: 4096, mayBeBlank: true });
    if (!input.flag('accept')) return active.dialog?.dismiss();
    await active.dialog?.accept(promptText);
  },
  // The script in the page lists at most 500 options, so 499 is the last index. Its `chooseOption`
  // takes a negative index as closing the list without a choice.
  select_choose: ({ active }, input) =>
    active.chooseOption(input.text('id'), input.number('index', -1, 499)),
  // Errors are ignored here: the live picture already shows the result.
  back: ({ active }) => active.go(-1, navigationOptions).catch(() => {}),
  forward: ({ active }) => active.go(1, navigationOptions).catch(() => {}),
  reload: ({ active }) => active.reload(navigationOptions).catch(() => {}),
  navigate: (browser, input) => {
    const url = parseAddress(input.text('url', { max: 8192 }));
    return openPage(browser, browser.active, { url, timeoutMs: NAVIGATION_TIMEOUT_MS });
  },
  'tab-new': async (browser, input) => {
    // The address is parsed before the tab is opened, so a failure there leaves no empty tab
    // behind. Without an address the new tab stays as it was opened.
    const typed = input.optionalText('url', { max: 8192 });
    const url = typed && parseAddress(typed);
    const tab = await browser.openTab();
    if (url) await openPage(browser, tab, { url, timeoutMs: NAVIGATION_TIMEOUT_MS });
  },
  'tab-select': async (browser, input) => {
    // A tab can be gone by the time the message arrives. An unknown id is therefore ignored, here
    // and in `tab-close`.
    const tab = browser.find(input.text('tabId'));
    if (tab) await browser.show(tab);
  },
  'tab-close': async (browser, input) => {
    const tab = browser.find(input.text('tabId'));
    if (tab) await browser.closePage(tab.page);
  },
  input_mouse: (browser, input) => sendInput(browser, [input]),
  input_keyboard: (browser, input) => sendInput(browser, [input]),
  input_batch: (browser, input) => sendInput(browser, input.records('events', 64)),
};

/**
 * All inputs are parsed before the first is sent, so if one of a batch fails to parse, none of
 * them reaches the page.
 */
const sendInput = ({ active }: OpenBrowser, inputs: Input[]): void =>
  active.sendInput(...inputs.map((input) => parsePersonInput(input)));

export async function runViewerAction(
  browser: BotBrowser,
  viewer: Viewer,
  input: Input,
): Promise<void> {
  const type = input.text('type');
  const { held: isHeld, owned, controlling } = browser.control.describe(viewer.id);
  // Comes before any check of control, because viewers that only watch must confirm their pictures
  // too.
  if (type === 'ack') return viewer.confirm(input.number('seq'));
  if (type === 'release') return browser.control.release(viewer.id);
  if (type === 'take') {
    browser.requirePersonMayAct();
    if (browser.control.take(viewer.id)) return;
    throw controlConflict('A person in another window is in control.');
  }
  const [viewerAction, controllerAction] = [viewerActions[type], controllerActions[type]];
  if (viewerAction) {
    // Passes if nobody holds control or this viewer does. With nobody in control, `resize` works
    // but `navigate` ends in the conflict below.
    if (isHeld && !owned) throw controlConflict('A person in another window is in control.');
    return viewerAction(browser, input);
  }
  if (!controllerAction) throw new BadInput('type', 'is not a browser action');
  // Must stay before `browser.open()`, so that a viewer without control cannot cause the browser
  // to be opened.
  if (!controlling) throw controlConflict('Take control first.');
  await controllerAction(await browser.open(), input);
}
