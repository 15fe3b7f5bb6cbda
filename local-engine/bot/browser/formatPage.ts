/*
 * Turns the active tab into one text for the model: the page in a tag with its title and address,
 * then hints about parts, a file it waits for and other tabs. An open dialog ends this early,
 * before the page is read.
 */
import { formatLine } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import { getDialogText } from '../../integrations/browser/browserEvents';
import type { OpenBrowser } from '../../integrations/browser/openBrowser';
import { readPage } from '../../integrations/browser/readPage';
import { createVaultMask } from '../../workspaces/vault/secrets';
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
  // Parts, names and attributes are cut or changed below, so secrets are removed before.
  const hide = createVaultMask(w);
  if (active.dialog) {
    return `The page asks: ${quoteName(hide(formatLine(w, getDialogText(active.dialog))))}. Nothing else can be done in it until you answer with agent_browser_dialog.`;
  }
  const text = hide(await readPage(w, active, signal));
  // Empty text would give 0 parts; with at least 1, the range below holds and the page is shown as
  // empty.
  const parts = Math.max(1, Math.ceil(text.length / PART_LENGTH));
  // Moves a part out of range to the nearest one: 30,000 characters make 3 parts, so part 9 shows
  // the last 6,000 and part 0 the first 12,000.
  const shown = Math.min(Math.max(part, 1), parts);
  const others = tabs
    .filter((tab) => tab !== active)
    .map(({ id, title }) => `${id} ${quoteName(hide(title))}`);
  return [
    wrapInTag(
      'page',
      text.slice((shown - 1) * PART_LENGTH, shown * PART_LENGTH) || '(an empty page)',
      { title: hide(active.title), address: hide(active.url) },
    ),
    parts > 1 && `This is part ${shown} of ${parts}.`,
    active.files.isWaiting() && 'The page waits for a file: choose one with agent_browser_upload.',
    others.length > 0 && `Other tabs: ${others.join(', ')}`,
  ]
    .filter(Boolean)
    .join('\n');
}
