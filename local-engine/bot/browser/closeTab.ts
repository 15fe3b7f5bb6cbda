import type { Dialog } from 'playwright-core';
import type { OpenBrowser } from '../../integrations/browser/openBrowser';
import type { Tab } from '../../integrations/browser/tab';
import type { Turn } from '../turn/turn';
import { getBrowser } from './browserSteps';
import { IS_UNSAVED, isLeaveQuestion } from './runOnPage';

const HAS_QUESTION =
  'The tab stays open, because its page asks something. Show the tab and answer it first.';

/** Closes a tab, unless its page holds a text that is not saved. A person may have written it. */
export async function closeTab(
  turn: Turn,
  browser: OpenBrowser,
  tab: Tab,
  options: { timeout: number },
): Promise<void> {
  const { page, dialog: question } = tab;
  // Chrome would close such a page without asking whether it may be left.
  if (question) throw new Error(HAS_QUESTION);
  if (await getBrowser(turn).holdsDraft(tab)) throw new Error(IS_UNSAVED);
  // The browser would exit with its last page.
  const spare = browser.tabs.length === 1 ? await browser.openTab() : undefined;
  const isKept = new Promise<void>((resolve) => {
    // A page that is busy can ask after the step has ended.
    const keep = (dialog: Dialog) => {
      if (!isLeaveQuestion(dialog)) return;
      page.off('dialog', keep);
      void dialog.dismiss().catch(() => {});
      resolve();
    };
    page.on('dialog', keep);
  });
  const isClosed = page.waitForEvent('close', options);
  await page.close({ runBeforeUnload: true });
  await Promise.race([isKept, isClosed]);
  if (page.isClosed()) return;
  await spare?.page.close();
  throw new Error(IS_UNSAVED);
}
