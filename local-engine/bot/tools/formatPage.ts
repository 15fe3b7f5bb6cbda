/*
 * Builds the text that the model gets about the active tab: one part of the page with its title
 * and address, then hints about further parts, a file that the page waits for and the other tabs.
 * An open dialog replaces all of this, and the page is not read until it is answered.
 */
import { formatLine } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import { getDialogText } from '../../integrations/browser/browserEvents';
import type { OpenBrowser } from '../../integrations/browser/openBrowser';
import { readPage } from '../../integrations/browser/readPage';
import { quoteName, wrapInTag } from '../turn/notes';

/** In characters. Longer pages are returned in parts. */
const PART_LENGTH = 12_000;

/** Formats the open page for the model. */
export async function formatPage(
  w: Workspace,
  { active, tabs }: OpenBrowser,
  signal: AbortSignal,
  part: number,
): Promise<string> {
  if (active.dialog) {
    return `The page asks: ${quoteName(formatLine(w, getDialogText(active.dialog)))}. Nothing else can be done in it until you answer with agent_browser_dialog.`;
  }
  const text = await readPage(w, active, signal);
  const parts = Math.max(1, Math.ceil(text.length / PART_LENGTH));
  // Keeps the number within the existing parts: 30,000 characters make 3 parts, so a request for
  // part 9 returns the third, which starts at 24,000.
  const shown = Math.min(Math.max(part, 1), parts);
  const others = tabs
    .filter((tab) => tab !== active)
    .map(({ id, title }) => `${id} ${quoteName(title)}`);
  return [
    wrapInTag(
      'page',
      text.slice((shown - 1) * PART_LENGTH, shown * PART_LENGTH) || '(an empty page)',
      { title: active.title, address: active.url },
    ),
    parts > 1 && `This is part ${shown} of ${parts}.`,
    active.isWaitingForFiles() &&
      'The page waits for a file: choose one with agent_browser_upload.',
    others.length > 0 && `Other tabs: ${others.join(', ')}`,
  ]
    .filter(Boolean)
    .join('\n');
}
