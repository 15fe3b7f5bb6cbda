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

/** Reads a page and its frames. Throws if it does not answer, as while it asks something. */
async function readFrames<Result>(
  page: Page,
  read: (_: Element, __: null, script: PageScript) => Result[],
): Promise<Result[]> {
  const answers = page.frames().map((frame, index) => {
    const answer = evaluateIsolated(frame.locator(':root'), read, null, {
      timeout: READ_TIMEOUT_MS,
    });
    return index === 0 ? answer : answer.catch(() => []);
  });
  return (await Promise.all(answers)).flat();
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
    const read = readFrames(tab.page, (_, __, script) => script.listWritten());
    const held = await read.catch(() => null);
    if (!held) return;
    const isHeld = ([, value]: FormField) =>
      held.some((text) => normalizeSpaces(text).includes(normalizeSpaces(value)));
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
async function listOthers(turn: Turn, { page, url }: Tab): Promise<string[]> {
  const texts = await readFrames(page, (_, __, script) => script.listWritten(script.saysSearch));
  return withoutTexts(texts.map(normalizeSpaces), getBrowser(turn).unread.list(url));
}

/** Whether a page holds what a person has written or chosen, who may want to go on with it. */
export async function holdsDraft({ page, hasDraft }: Tab): Promise<boolean> {
  if (!hasDraft) return false;
  const read = readFrames(page, (_, __, script) => [script.isFilledIn(script.saysSearch)]);
  // A page that does not answer may hold something.
  return (await read.catch(() => [true])).includes(true);
}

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
