import { getOverflowTools, type OverflowTool } from '../../screen/getOverflowTools';

/** Header tools that have their own entry in the conversation menu or in the phone's menu. */
const alwaysOffered = '.inbox-r17e, [data-chat-find590-open]';
const offeredOnPhones =
  '.w3b-chip-seq69, [data-chat-activity579], [data-r19g-header-share], .compact-model-icon-463';

/** Returns the hidden header tools that have no other menu entry, without duplicates. */
export function listOverflowTools(ownLabels: string[]): OverflowTool[] {
  const isPhone = document.querySelector('[data-mv4-chat-head]') !== null;
  const offered = isPhone ? `${alwaysOffered}, ${offeredOnPhones}` : alwaysOffered;
  const header = document.querySelector('.chat-heading__actions');
  const usedLabels = new Set(ownLabels);
  for (const control of header?.querySelectorAll(offered) ?? []) {
    usedLabels.add(control.getAttribute('aria-label') ?? '');
  }
  return getOverflowTools().filter(({ label }) => {
    const isNew = !usedLabels.has(label);
    usedLabels.add(label);
    return isNew;
  });
}
