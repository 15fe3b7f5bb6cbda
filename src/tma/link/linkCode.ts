import { readJson, tabStorage } from '../../engine/deviceStorage';
import { asRecord, isNumber } from '../../engine/records/coerce';
import { replaceAddress } from '../../shell/device/replaceAddress';
import { isLinkCode } from '../signIn/linkUrl';

const key = 'tolva.tma73.linkcode.v1';
const lifetime = 15 * 60_000;

export const forgetLinkCode = (): void => tabStorage.remove(key);

function readStoredCode(now: number): string | null {
  const { code, at } = asRecord(readJson(tabStorage, key));
  if (isLinkCode(code) && isNumber(at) && now - at < lifetime) return code;
  forgetLinkCode();
  return null;
}

function cleanAddress(): void {
  const url = new URL(window.location.href);
  url.searchParams.delete('tmaLinkCode');
  replaceAddress(window, url.pathname + url.search + url.hash);
}

/**
 * Takes the code out of the address, which would keep it in the history, and into the tab: who has
 * to sign in first finds it again.
 */
export function takeLinkCode(href: string, now = Date.now()): string | null {
  const code = new URL(href).searchParams.get('tmaLinkCode');
  if (code === null) return readStoredCode(now);
  cleanAddress();
  if (!isLinkCode(code)) return null;
  tabStorage.write(key, JSON.stringify({ code, at: now }));
  return code;
}
