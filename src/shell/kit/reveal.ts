/** Brings what has just appeared into view, wherever the reader is. */
export function reveal(element: HTMLElement | null): void {
  element?.scrollIntoView?.({ block: 'nearest' });
}
