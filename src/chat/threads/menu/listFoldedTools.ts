import { type FoldedTool, foldedTools } from '../../screen/foldedTools';

/** Tools of the header that the conversation menu, or the phone's own menu, offers itself. */
const alwaysOffered = '.inbox-r17e, [data-chat-find590-open]';
const offeredOnPhones =
  '.w3b-chip-seq69, [data-chat-activity579], [data-r19g-header-share], .compact-model-icon-463';

/** The header's tools that have no room now and are found nowhere else, each once. */
export function listFoldedTools(ownLabels: string[]): FoldedTool[] {
  const isPhone = document.querySelector('[data-mv4-chat-head]') !== null;
  const offered = isPhone ? `${alwaysOffered}, ${offeredOnPhones}` : alwaysOffered;
  const header = document.querySelector('.chat-heading__actions');
  const known = new Set(ownLabels);
  for (const control of header?.querySelectorAll(offered) ?? []) {
    known.add(control.getAttribute('aria-label') ?? '');
  }
  return foldedTools().filter(({ label }) => {
    const isNew = !known.has(label);
    known.add(label);
    return isNew;
  });
}
