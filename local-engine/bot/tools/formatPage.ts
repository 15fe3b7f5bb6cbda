import type { Workspace } from '../../context';
import type { OpenBrowser } from '../../integrations/browser/openBrowser';
import { readPage } from '../../integrations/browser/readPage';

/** In characters. Longer pages are returned in parts. */
const PART_LENGTH = 12_000;

/**
 * Formats the open page for the model. The text of the page is escaped, so that it cannot close
 * the `<page>` tag and pose as instructions.
 */
export async function formatPage(
  w: Workspace,
  { active, tabs }: OpenBrowser,
  signal: AbortSignal,
  part: number,
): Promise<string> {
  if (active.dialog) {
    return `The page asks: “${active.dialog.message()}”. Nothing else can be done in it until you answer with agent_browser_dialog.`;
  }
  const text = (await readPage(w, active, signal)).replace(/<\/page/gi, '<\\/page');
  const parts = Math.max(1, Math.ceil(text.length / PART_LENGTH));
  const shown = Math.min(Math.max(part, 1), parts);
  const others = tabs.filter((tab) => tab !== active).map(({ id, title }) => `${id} “${title}”`);
  return [
    `<page title="${active.title.replace(/["<>]/g, "'")}" address="${active.url}">`,
    text.slice((shown - 1) * PART_LENGTH, shown * PART_LENGTH) || '(an empty page)',
    '</page>',
    parts > 1 && `This is part ${shown} of ${parts}.`,
    active.isWaitingForFiles() &&
      'The page waits for a file: choose one with agent_browser_upload.',
    others.length > 0 && `Other tabs: ${others.join(', ')}`,
  ]
    .filter(Boolean)
    .join('\n');
}
