/**
 * Shows an element in the browser's top layer, above scrolling areas and open dialogs. Browsers
 * without popovers show it in its normal place.
 */
export function showInTopLayer(element: HTMLElement): void {
  if (!element.showPopover) return;
  element.popover = 'manual';
  if (element.matches(':popover-open')) element.hidePopover();
  element.showPopover();
}
