/*
 * Reads pairing codes and tokens from the page address, and rejects values of the wrong form.
 */
import { USER_CODE } from '../../engine/userCode';

const isPairPath = ({ pathname }: Location) =>
  pathname === '/pair' || pathname.startsWith('/pair/');

/**
 * For "#a=1&qr=x" and the name "qr", returns "x". The value is still percent-encoded.
 */
const fragmentValue = (hash: string, name: string) =>
  new RegExp(`[#&]${name}=([^&]*)`).exec(hash)?.[1];

/** Returns the device code on the Mac pairing page, and null on every other page. */
export function readPairMacPath({
  pathname,
  search,
}: Location): { userCode: string | null } | null {
  if (!/^\/pair-mac\/?$/.test(pathname)) return null;
  const code = new URLSearchParams(search).get('code') ?? '';
  return { userCode: USER_CODE.test(code) ? code.toUpperCase() : null };
}

/**
 * An empty "code=" also counts as no code.
 */
export const isPairPathWithoutCode = (location: Location): boolean =>
  isPairPath(location) && !fragmentValue(location.hash, 'code');

export function pairQrTokenFromUrl(location: Location): string | null {
  if (!isPairPath(location)) return null;
  // `decodeURIComponent` throws on a malformed sequence such as "%zz", which then counts as no
  // token.
  try {
    const token = decodeURIComponent(fragmentValue(location.hash, 'qr') ?? '');
    return /^[A-Za-z0-9_-]{16,256}$/.test(token) ? token : null;
  } catch {
    return null;
  }
}
