import type { Workspace } from '../../context';
import type { OpenBrowser } from '../../reach/browser/openBrowser';
import { readPage } from '../../reach/browser/readPage';

/** How much of a page a model is shown at once. */
const PART = 12_000;

/** Tells a model what the browser shows. Its text is material and cannot pass for anything else. */
export async function tellPage(
  w: Workspace,
  { active, tabs }: OpenBrowser,
  signal: AbortSignal,
  part: number,
): Promise<string> {
  if (active.dialog) {
    return `The page asks: “${active.dialog.message()}”. Nothing else can be done in it until you answer with agent_browser_dialog.`;
  }
  const text = (await readPage(w, active, signal)).replace(/<\/page/gi, '<\\/page');
  const parts = Math.max(1, Math.ceil(text.length / PART));
  const shown = Math.min(Math.max(part, 1), parts);
  const others = tabs.filter((tab) => tab !== active).map(({ id, title }) => `${id} “${title}”`);
  return [
    `<page title="${active.title.replace(/["<>]/g, "'")}" address="${active.url}">`,
    text.slice((shown - 1) * PART, shown * PART) || '(an empty page)',
    '</page>',
    parts > 1 && `This is part ${shown} of ${parts}.`,
    active.asksFor() && 'The page waits for a file: choose one with agent_browser_upload.',
    others.length > 0 && `Other tabs: ${others.join(', ')}`,
  ]
    .filter(Boolean)
    .join('\n');
}
