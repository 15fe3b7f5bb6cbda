import { evaluateInFrames } from '../../integrations/browser/evaluateIsolated';
import { normalizeSpaces } from '../../integrations/browser/page/dom';
import type { FormField } from '../../integrations/browser/page/fields';
import type { Tab } from '../../integrations/browser/tab';
import type { Turn } from '../turn/turn';
import type { PageStep } from './browserApprovals';
import { getBrowser } from './browserSteps';
import { readDetails } from './samePlace';

/** How long a page may keep a text in its field while it sends it. */
const SEND_MS = 2000;

/**
 * Call it after a press to which the user has agreed. Only what it has sent counts as read: another
 * button of the page could still send the rest.
 */
export async function forgetSent(turn: Turn, tab: Tab, { urls, sent }: SentForm): Promise<void> {
  const { unread } = getBrowser(turn);
  unread.remove(urls, sent);
  const deadline = performance.now() + SEND_MS;
  while (unread.listOthers(urls, []).length > 0) {
    const read = evaluateInFrames(tab.page, (_, __, script) => script.listWritten(), null);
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
  const texts = await evaluateInFrames(
    page,
    (_, __, script) => script.listWritten(script.saysSearch),
    null,
  );
  return withoutTexts(texts.map(normalizeSpaces), getBrowser(turn).unread.list(url));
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
