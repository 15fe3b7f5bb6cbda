const textTypes = ['', 'text', 'search', 'email', 'url', 'tel', 'password', 'number'];

/** Whether an element opens the on-screen keyboard when it gets the focus. */
export function isTextEntryElement(element: Element | null): boolean {
  if (element instanceof HTMLTextAreaElement) return true;
  if (element instanceof HTMLInputElement) {
    return textTypes.includes((element.getAttribute('type') ?? '').toLowerCase());
  }
  return element instanceof HTMLElement && element.isContentEditable === true;
}

export const isTextInputFocused = () => isTextEntryElement(document.activeElement);
