import { c9IntentFromPath } from '../../engine/approvalLinks';
import { replaceAddress } from '../../shell/device/replaceAddress';

/** Returns the id of the action that the page's address asks to confirm. */
export function readC9FromUrl(): string | null {
  const { search, hash } = document.location;
  return c9IntentFromPath(search) ?? c9IntentFromPath(hash);
}

/** Removes the action from the address, so that a reload does not show it again. */
export function stripC9FromUrl(): void {
  const url = new URL(document.location.href);
  url.searchParams.delete('c9');
  if (url.hash.startsWith('#c9=')) url.hash = '';
  if (url.href !== document.location.href) replaceAddress(window, url.href, window.history.state);
}
