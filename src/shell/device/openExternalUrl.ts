interface DesktopBridge {
  openExternal?: (url: string) => unknown;
}

const desktopBridges = ['tolvaDesktop', 'tolvaBridge', 'desktopBridge', 'electron'];

/**
 * Opens a URL in the user's browser, also from the desktop app. Resolves to whether that worked.
 */
export async function openExternalUrl(url: string, page: Window = window): Promise<boolean> {
  for (const name of desktopBridges) {
    const bridge = (page as unknown as Record<string, DesktopBridge | undefined>)[name];
    if (typeof bridge?.openExternal !== 'function') continue;
    try {
      await bridge.openExternal(url);
      return true;
    } catch {
      // Tries the next bridge to the desktop app.
    }
  }
  try {
    // `noopener` keeps the new page from reaching this one. It also makes `open()` return null,
    // so its success is unknown.
    page.open(url, '_blank', 'noopener,noreferrer');
    return true;
  } catch {
    return false;
  }
}
