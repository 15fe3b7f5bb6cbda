/**
 * Draws an element above everything else, clear of scrolling areas and of the platform's windows.
 * A browser that cannot do this shows it in its place.
 */
export function riseToTop(element: HTMLElement): void {
  if (!element.showPopover) return;
  element.popover = 'manual';
  if (element.matches(':popover-open')) element.hidePopover();
  element.showPopover();
}
