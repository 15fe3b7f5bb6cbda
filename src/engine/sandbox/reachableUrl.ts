const SANDBOX_HOST = '//sandbox.localhost';

/** How long to wait for the sandbox host before the other name is tried as well. */
const PATIENCE_MS = 300;

let check: Promise<boolean> | null = null;
let isHostResolved = true;

/** This computer has two names. The one that the page does not use gives another origin. */
const withOtherName = (url: string): string =>
  url.replace(SANDBOX_HOST, location.hostname === 'localhost' ? '//127.0.0.1' : '//localhost');

async function checkSandboxHost(url: string): Promise<boolean> {
  const ask = (address: string) => fetch(new URL('/v1/canvas.js', address), { method: 'HEAD' });
  const answer = ask(url).then(() => true);
  const patience = new Promise<false>((resolve) => setTimeout(resolve, PATIENCE_MS, false));
  if (await Promise.race([answer.catch(() => false), patience])) return true;
  // A name server may take seconds to refuse a name, while a busy engine answers both names late.
  return Promise.any([answer, ask(withOtherName(url)).then(() => false)]);
}

/** Like `findReachableUrl`, but with what is known so far. */
export const getReachableUrl = (url: string): string => (isHostResolved ? url : withOtherName(url));

/**
 * Some browsers do not resolve `sandbox.localhost`, the host of live apps and published pages. For
 * them, this returns the same URL under the other name of this computer, where the engine serves
 * the same files. All other URLs stay as they are.
 */
export async function findReachableUrl(url: string): Promise<string> {
  if (!url.startsWith(`http:${SANDBOX_HOST}`)) return url;
  check ??= checkSandboxHost(url);
  try {
    isHostResolved = await check;
  } catch {
    // The engine does not answer at all, so nothing is known about the name.
    check = null;
  }
  return getReachableUrl(url);
}
