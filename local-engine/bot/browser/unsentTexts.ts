import type { Page } from 'playwright-core';
import { scaleTimeout } from '../../base/scaleTimeout';
import { evaluateIsolated, type PageScript } from '../../integrations/browser/evaluateIsolated';
import { normalizeSpaces } from '../../integrations/browser/page/dom';
import type { FormField } from '../../integrations/browser/page/fields';
import type { Tab } from '../../integrations/browser/tab';
import type { Turn } from '../turn/turn';
import type { PageStep } from './browserApprovals';
import { getBrowser } from './browserSteps';
import { readDetails } from './samePlace';

const READ_TIMEOUT_MS = scaleTimeout(1000);
/** How long a page may keep a text in its field while it sends it. */
const SEND_MS = 2000;

/** Returns what stands in the fields of a page. Throws if it does not answer, as while it asks something. */
async function readWritten(page: Page, hasSearches = true): Promise<string[]> {
  const read = (_: Element, isWhole: boolean, script: PageScript) =>
    script.listWritten(isWhole ? undefined : script.saysSearch);
  const options = { timeout: READ_TIMEOUT_MS };
  const [main = [], ...others] = page.frames().map((frame, index) => {
    const texts = evaluateIsolated(frame.locator(':root'), read, hasSearches, options);
    return index === 0 ? texts : texts.catch(() => []);
  });
  return (await Promise.all([main, ...others])).flat().map(normalizeSpaces);
}

/**
 * Call it after a press to which the user has agreed. Only what it has sent counts as read: another
 * button of the page could still send the rest.
 */
export async function forgetSent(turn: Turn, tab: Tab, { urls, sent }: SentForm): Promise<void> {
  const { unread } = getBrowser(turn);
  unread.remove(urls, sent);
  const deadline = performance.now() + SEND_MS;
  while (unread.listOthers(urls, []).length > 0) {
    const held = await readWritten(tab.page).catch(() => null);
    if (!held) return;
    const isHeld = ([, value]: FormField) =>
      held.some((text) => text.includes(normalizeSpaces(value)));
    unread.remove(
      urls,
      unread.listOthers(urls, []).filter((field) => !isHeld(field)),
    );
    if (performance.now() > deadline) return;
    await turn.pause(200);
  }
}

export interface SentForm {
  /** The sites that have got it. */
  urls: string[];
  /** What belongs to the button itself. */
  sent: FormField[];
}

const withoutTexts = (texts: string[], fields: FormField[]): string[] => {
  const shown = fields.map(([, value]) => normalizeSpaces(value));
  return texts.filter((text) => !shown.includes(text));
};

/** Returns what stands in the fields of a page, without what the bot has written there. */
const listOthers = async (turn: Turn, { page, url }: Tab): Promise<string[]> =>
  withoutTexts(await readWritten(page, false), getBrowser(turn).unread.list(url));

/** Whether a page holds a text of a person, who may want to go on with it. */
export const holdsDraft = async (turn: Turn, tab: Tab): Promise<boolean> =>
  // A page that does not answer may hold one.
  tab.hasDraft && (await listOthers(turn, tab).catch(() => null))?.length !== 0;

/** Whether a page holds a text that stood on no card, as one of a person. */
export async function holdsOthersText(
  turn: Turn,
  tab: Tab,
  { step, isAgreed }: { step: PageStep; isAgreed: boolean },
): Promise<boolean> {
  const others = await listOthers(turn, tab).catch(() => []);
  if (others.length === 0 || !isAgreed) return others.length > 0;
  const { filledIn = [] } = await readDetails(step);
  return withoutTexts(others, filledIn).length > 0;
}
