const acceptsFiles = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest('input[type="file"]') !== null;

/**
 * Ignores files that are dropped outside a drop area. The browser would otherwise open them in
 * place of the page.
 */
export function blockFileDrops(page: Window): void {
  const block = (event: DragEvent) => {
    const { dataTransfer, target } = event;
    if (event.defaultPrevented || !dataTransfer?.types.includes('Files') || acceptsFiles(target)) {
      return;
    }
    event.preventDefault();
    // Shows a "not allowed" pointer.
    dataTransfer.dropEffect = 'none';
  };
  page.addEventListener('dragover', block);
  page.addEventListener('drop', block);
}
