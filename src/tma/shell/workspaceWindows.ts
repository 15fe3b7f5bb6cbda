import { readAppState } from '../appState';

const dialogs = 'dialog[open], [role="dialog"][aria-modal="true"]';
const findShell = () => document.querySelector<HTMLElement>('.app-shell');

export const hasOpenDialog = (): boolean => document.querySelector(dialogs) !== null;

/** Whether the workspace shows more than its chat. */
export function hasOpenWindow(): boolean {
  const pane = findShell()?.dataset.mobileTab ?? 'chat';
  return pane !== 'chat' || hasOpenDialog();
}

/** Closes the newest window, or leads back to the chat, as the workspace's own controls do. */
export function closeTopWindow(): void {
  const dialog = [...document.querySelectorAll(dialogs)].at(-1);
  if (!dialog) {
    document.querySelector<HTMLElement>('[data-seq61-back-chat]')?.click();
    return;
  }
  const init = { key: 'Escape', code: 'Escape', bubbles: true, cancelable: true };
  const isLeft = dialog.dispatchEvent(new KeyboardEvent('keydown', init));
  if (isLeft && dialog instanceof HTMLDialogElement && dialog.open) {
    dialog.dispatchEvent(new Event('cancel', { cancelable: true }));
  }
}

/** Does something as soon as the workspace is there, and gives it up after ten seconds. */
export function whenWorkspaceStands(action: () => void, onGivenUp = () => {}): () => void {
  let timer = 0;
  const look = (looksLeft: number) => {
    // Its parts begin to listen a moment after they are drawn. The one that tells how the workspace
    // is also hears what is asked of it.
    if (findShell() && readAppState()) timer = window.setTimeout(action, 60);
    else if (looksLeft > 0) timer = window.setTimeout(look, 125, looksLeft - 1);
    else onGivenUp();
  };
  look(80);
  return () => window.clearTimeout(timer);
}
