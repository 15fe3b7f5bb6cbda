import { readJson, tabStorage } from '../../engine/deviceStorage';
import { asRecord, isNumber } from '../../engine/records/coerce';
import { replaceAddress } from '../../shell/device/replaceAddress';
import { isLinkCode } from '../signIn/linkUrl';

const storageKey = 'tolva.tma73.linkcode.v1';
const lifetimeMs = 15 * 60_000;

export const clearLinkCode = (): void => tabStorage.remove(storageKey);

function readStoredCode(now: number): string | null {
  const { code, at } = asRecord(readJson(tabStorage, storageKey));
  if (isLinkCode(code) && isNumber(at) && now - at < lifetimeMs) return code;
  clearLinkCode();
  return null;
}

function removeCodeFromAddress(): void {
  const url = new URL(window.location.href);
  url.searchParams.delete('tmaLinkCode');
  replaceAddress(window, url.pathname + url.search + url.hash);
}

/**
 * Moves the link code from the address to the tab storage. The browser history would keep it
 * otherwise, and the code must survive a sign-in.
 */
export function readLinkCode(href: string, now = Date.now()): string | null {
  const code = new URL(href).searchParams.get('tmaLinkCode');
  if (code === null) return readStoredCode(now);
  removeCodeFromAddress();
  if (!isLinkCode(code)) return null;
  tabStorage.write(storageKey, JSON.stringify({ code, at: now }));
  return code;
}
