import { setTimeout as wait } from 'node:timers/promises';
import { scaleTimeout } from '../../base/scaleTimeout';
import { parseAddress } from '../../integrations/browser/openPage';
import { clickOnce, followLink, guardPress, reach } from '../../integrations/browser/press';
import type { FoundElement, Tab } from '../../integrations/browser/tab';
import { whileThere } from '../../integrations/browser/whileThere';
import { HAS_CHANGED, isUserKnown, type PageStep } from './browserApprovals';
import { getBrowser } from './browserSteps';
import { readClick } from './clickSteps';
import type { StepContext } from './makeBrowserTool';
import { noteAddress } from './openAddress';
import { isSamePress } from './samePlace';

const IS_COVERED =
  'Nothing was done: the page has changed, and something else lies there. Read it again.';
const IS_UNCLEAR =
  'The page has changed during the press, which may have done something or not. Read the page again.';

/** How long one attempt to press something may take. */
const ATTEMPT_TIMEOUT = scaleTimeout(2000);

/** How often a page may draw an element again just before it is pressed. */
const MAX_REDRAWS = 10;

interface PressTarget {
  found: FoundElement;
  ref: string;
  read: (element: FoundElement) => Promise<PageStep>;
}

/**
 * Whether a step that needed no yes could now act in the name of the user, because another tab has signed
 * them in since.
 */
export const needsYesNow = async ({ turn, step, facts, wasKnown }: StepContext): Promise<boolean> =>
  !facts.needsYes && !wasKnown && isUserKnown(turn, step.receivers);

/**
 * Presses an element unless the page makes something else of it as soon as the mouse is there, or
 * once it can be used. The page may draw it again or move it at any time.
 */
export async function pressUnchanged(
  tab: Tab,
  { found, ref, read }: PressTarget,
  context: StepContext,
): Promise<void> {
  const { facts, options, progress } = context;
  const { needsYes } = facts;
  const deadline = performance.now() + options.timeout;
  const attempt = { ...options, timeout: ATTEMPT_TIMEOUT };

  const click = async (target: FoundElement['target'], documentId: string): Promise<void> => {
    for (let redraws = 0; ; redraws += 1) {
      const held = await tab.holdElement(target, { documentId, options: attempt });
      progress.isDone = true;
      const error = await clickOnce(held).catch((reason: Error) => reason);
      if (!error) return;
      if (redraws === MAX_REDRAWS || !/not attached/.test(error.message)) throw error;
    }
  };

  const press = async (element: FoundElement): Promise<void> => {
    const { documentId } = tab;
    const { target } = element;
    try {
      await reach((force) => whileThere(target, target.hover({ ...attempt, ...force })));
      while (!(await target.isEnabled(attempt)) && performance.now() < deadline) await wait(100);
      // While it moves, another entry can take its place.
      const moving = await tab.holdElement(target, { documentId, options: attempt });
      await moving.waitForElementState('stable', attempt).catch(() => {});
      const held = await tab.holdElement(target, { documentId, options: attempt });
      const endGuard = await guardPress(held, { isStrict: needsYes });
      let stoppedAt = '';
      try {
        const isSame = await isSamePress(facts, () => read(element));
        if (!isSame || (await needsYesNow(context))) throw new Error(HAS_CHANGED);
        await click(target, documentId);
      } finally {
        stoppedAt = await endGuard();
      }
      if (stoppedAt) throw new Error(stoppedAt === 'click' ? IS_UNCLEAR : IS_COVERED);
    } catch (error) {
      const { message } = error as Error;
      progress.isDone = message === IS_UNCLEAR;
      // While a page works it often covers itself, which must not waste a yes.
      const isCovered = !needsYes && /intercepts pointer events/.test(message);
      const isFinal = isCovered || [HAS_CHANGED, IS_UNCLEAR].includes(message);
      const isOver = options.signal.aborted || performance.now() > deadline;
      if (isFinal || isOver) throw error;
      return press(await tab.findElement(ref).catch(() => element));
    }
  };
  await press(found);
}

/** Presses an element, or follows the address of a link, of which its page learns nothing. */
export async function pressOrFollow(tab: Tab, ref: string, context: StepContext): Promise<void> {
  const found = await tab.findElement(ref);
  const { deed, link: href } = context.step;
  const address = href ? parseAddress(href) : '';
  if (!/^(?:read|tell)$/.test(deed)) {
    const read = (element: FoundElement) => readClick(context.turn, tab, element);
    return pressUnchanged(tab, { found, ref, read }, context);
  }
  const link = await tab.holdElement(found.target, context);
  await noteAddress(context.turn, address, tab);
  // The next page can take the place of this one before it answers.
  return followLink(link, address, await getBrowser(context.turn).holdsDraft(tab)).catch(() => {});
}
