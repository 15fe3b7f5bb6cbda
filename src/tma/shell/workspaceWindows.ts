import { closeTopDialog, hasOpenDialog } from '../../shell/kit/closeTopDialog';
import { readAppState } from '../appState';

const findWorkspace = () => document.querySelector<HTMLElement>('.app-shell');

/** Returns true if the workspace displays anything but its chat. */
export function hasOpenWindow(): boolean {
  const pane = findWorkspace()?.dataset.mobileTab ?? 'chat';
  return pane !== 'chat' || hasOpenDialog();
}

/** Closes the newest window, or returns to the chat, with the workspace's own controls. */
export function closeTopWindow(): void {
  if (closeTopDialog()) return;
  document.querySelector<HTMLElement>('[data-seq61-back-chat]')?.click();
}

/** Runs an action as soon as the workspace is ready. Calls `onTimeout` after ten seconds. */
export function whenWorkspaceIsReady(action: () => void, onTimeout = () => {}): () => void {
  let timer = 0;
  const check = (checksLeft: number) => {
    // The component that publishes the state also handles the action. It starts to listen shortly
    // after it has rendered, so the action waits a little longer.
    if (findWorkspace() && readAppState()) timer = window.setTimeout(action, 60);
    else if (checksLeft > 0) timer = window.setTimeout(check, 125, checksLeft - 1);
    else onTimeout();
  };
  check(80);
  return () => window.clearTimeout(timer);
}
