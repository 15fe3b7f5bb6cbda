const takesFiles = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest('input[type="file"]') !== null;

/** A file that is dropped where nobody takes it would else be opened by the browser, in place of us. */
export function holdPage(page: Window): void {
  const hold = (event: DragEvent) => {
    const { dataTransfer, target } = event;
    if (event.defaultPrevented || !dataTransfer?.types.includes('Files') || takesFiles(target)) {
      return;
    }
    event.preventDefault();
    // The pointer shows that this is no place for files.
    dataTransfer.dropEffect = 'none';
  };
  page.addEventListener('dragover', hold);
  page.addEventListener('drop', hold);
}
