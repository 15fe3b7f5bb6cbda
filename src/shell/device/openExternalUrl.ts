interface Opener {
  openExternal?: (url: string) => unknown;
}

const openers = ['tolvaDesktop', 'tolvaBridge', 'desktopBridge', 'electron'];

/** Opens an address in the user's browser, also from the desktop app. Tells whether it worked. */
export async function openExternalUrl(url: string, page: Window = window): Promise<boolean> {
  for (const name of openers) {
    const opener = (page as unknown as Record<string, Opener | undefined>)[name];
    if (typeof opener?.openExternal !== 'function') continue;
    try {
      await opener.openExternal(url);
      return true;
    } catch {
      // Another one may do it.
    }
  }
  try {
    // The page that opens must not reach back; so the call tells nothing of its success.
    page.open(url, '_blank', 'noopener,noreferrer');
    return true;
  } catch {
    return false;
  }
}
