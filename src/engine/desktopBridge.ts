export type PermissionPane = 'accessibility' | 'screen';

/** The functions that the desktop app offers to pages. Each version has only some of them. */
export interface DesktopBridge {
  openSystemSettings?: (pane: PermissionPane) => unknown;
  requestMacPermissions?: () => unknown;
  /** Exists only on `tolvaBridge`, the older object. */
  permOpenSettings?: (pane: PermissionPane) => unknown;
  relaunch?: () => unknown;
  dictation?: {
    transcribe?: (recording: {
      audioBase64: string;
      mimeType: string;
      language: string;
    }) => unknown;
  };
  onDeepLink?: (open: (link: unknown) => unknown) => unknown;
}

/**
 * Returns an object that the desktop app adds to the page, or undefined if it is missing or
 * cannot be read.
 */
export function findDesktopBridge(
  name: 'tolvaDesktop' | 'tolvaBridge' | 'tolvaMacBridge',
  page: object = window,
): DesktopBridge | undefined {
  try {
    return (page as Record<string, DesktopBridge | undefined>)[name] || undefined;
  } catch {
    return undefined;
  }
}

export const hasDesktopBridge = (page: object = window): boolean =>
  Boolean(findDesktopBridge('tolvaDesktop', page) || findDesktopBridge('tolvaBridge', page));
