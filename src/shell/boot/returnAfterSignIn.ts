import { USER_CODE } from '../../engine/userCode';

/** Returns the path of the Mac pairing page if that page sent the user here to sign in. */
export function getPairMacReturnPath(search: string): string | null {
  const next = new URLSearchParams(search).get('next') ?? '';
  const code = /^\/pair-mac\?code=([\w-]+)$/.exec(next)?.[1] ?? '';
  return USER_CODE.test(code) ? next : null;
}

export function returnAfterSignIn(search: string): void {
  const returnPath = getPairMacReturnPath(search);
  if (returnPath) window.location.replace(returnPath);
}
