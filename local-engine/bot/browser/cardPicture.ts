import { setTimeout as wait } from 'node:timers/promises';
import { scaleTimeout } from '../../base/scaleTimeout';
import { takeMarkedScreenshot } from '../../integrations/browser/markedScreenshot';
import type { AttachmentRecord } from '../../wire';
import { addFile, toAttachment } from '../../workspaces/files/files';
import type { Turn } from '../turn/turn';
import type { PageStep } from './browserApprovals';
import { getBrowser } from './browserSteps';

/** A card does not wait longer for its picture. */
const PICTURE_TIMEOUT_MS = scaleTimeout(3000);

/**
 * Takes the picture of the page for a card, with frames around what is pressed and filled in. The words of a
 * card can lack what a page only shows by its place or colour. Returns undefined if there is none in time.
 */
export async function takeCardPicture(
  turn: Turn,
  { elements = [] }: PageStep,
): Promise<AttachmentRecord | undefined> {
  const { w, threadId } = turn;
  const browser = getBrowser(turn);
  const tab = browser.findSeenTab(threadId);
  // A page that asks something stands still.
  if (!tab || tab.dialog) return undefined;
  const { url } = tab;
  const options = { timeout: PICTURE_TIMEOUT_MS };
  const isLate = wait(PICTURE_TIMEOUT_MS, undefined, { ref: false });
  try {
    const content = await Promise.race([takeMarkedScreenshot(w, tab, elements, options), isLate]);
    if (!content) return undefined;
    // It does not belong to the bot, or it would stand in its folder.
    const file = await addFile(w, { name: 'page.jpg', mime: 'image/jpeg', content });
    browser.knownSites.noteSeen(url);
    return toAttachment(file);
  } catch {
    return undefined;
  }
}
