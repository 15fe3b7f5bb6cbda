import { USER_CODE } from '../../engine/userCode';

/** The page on which a computer waits to be confirmed, if that page sent the user here to sign in. */
export function pairMacReturn(search: string): string | null {
  const next = new URLSearchParams(search).get('next') ?? '';
  const code = /^\/pair-mac\?code=([\w-]+)$/.exec(next)?.[1] ?? '';
  return USER_CODE.test(code) ? next : null;
}

export function returnAfterSignIn(search: string): void {
  const sentFrom = pairMacReturn(search);
  if (sentFrom) window.location.replace(sentFrom);
}
