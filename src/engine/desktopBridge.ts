export type PermissionPane = 'accessibility' | 'screen';

/** What the pages ask of the desktop companion. Each version offers only a part of it. */
export interface DesktopBridge {
  openSystemSettings?: (pane: PermissionPane) => unknown;
  requestMacPermissions?: () => unknown;
  /** Only under the older name. */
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

/** One of the objects that the companion puts into the page; one that cannot be read is not there. */
export function findBridge(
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
  Boolean(findBridge('tolvaDesktop', page) || findBridge('tolvaBridge', page));
