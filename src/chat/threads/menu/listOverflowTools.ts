export interface OverflowTool {
  label: string;
  icon: SVGElement | null;
  press: () => void;
}

/**
 * These buttons are not listed in the menu: the menu button itself, and the model icon, which
 * opens the same dialog as the button for backup models.
 */
const excludedTools = '.conversation-menu-trigger-463, .compact-model-icon-463';

/**
 * Returns the header tools that are hidden for lack of space. The conversation menu lists them
 * and clicks the hidden button when one is selected.
 */
function getOverflowTools(): OverflowTool[] {
  const controls = document.querySelectorAll<HTMLElement>('.chat-heading__actions button');
  // In wide windows, the sidebar offers the tools for phones.
  const isWide = window.matchMedia('(min-width: 761px)').matches;
  return [...controls]
    .filter((control) => {
      const isVisible = control.getClientRects().length > 0;
      return !isVisible && !(isWide && control.closest('.chat-mobile-tools'));
    })
    .filter((control) => !control.matches(excludedTools))
    .map((control) => ({
      label: control.getAttribute('aria-label') ?? control.textContent ?? '',
      icon: (control.querySelector('svg')?.cloneNode(true) as SVGElement | undefined) ?? null,
      press: () => control.click(),
    }));
}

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
