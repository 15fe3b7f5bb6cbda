import { c9IntentFromPath } from '../../engine/approvalLinks';
import { replaceAddress } from '../../shell/device/replaceAddress';

/** The action that the page was opened to confirm. */
export function readC9FromUrl(): string | null {
  const { search, hash } = document.location;
  return c9IntentFromPath(search) ?? c9IntentFromPath(hash);
}

/** Once the user has seen the action, a reload must not bring it back. */
export function stripC9FromUrl(): void {
  const url = new URL(document.location.href);
  url.searchParams.delete('c9');
  if (url.hash.startsWith('#c9=')) url.hash = '';
  if (url.href !== document.location.href) replaceAddress(window, url.href, window.history.state);
}
