export interface FoldedTool {
  label: string;
  icon: SVGElement | null;
  press: () => void;
}

/** The menu itself, and the icon of the model, which opens what the one of its backups does. */
const unlisted = '.conversation-menu-trigger-463, .compact-model-icon-463';

/**
 * The header's controls for which there is no room now. The conversation menu offers them; a press
 * there is a press on the control itself.
 */
export function foldedTools(): FoldedTool[] {
  const controls = document.querySelectorAll<HTMLElement>('.chat-heading__actions button');
  // On wide screens the sidebar has what these lead to.
  const isWide = window.matchMedia('(min-width: 761px)').matches;
  return [...controls]
    .filter((control) => {
      const isDrawn = control.getClientRects().length > 0;
      return !isDrawn && !(isWide && control.closest('.chat-mobile-tools'));
    })
    .filter((control) => !control.matches(unlisted))
    .map((control) => ({
      label: control.getAttribute('aria-label') ?? control.textContent ?? '',
      icon: (control.querySelector('svg')?.cloneNode(true) as SVGElement | undefined) ?? null,
      press: () => control.click(),
    }));
}
