import {
  canOpenPermissionPanes,
  openPermissionPane,
} from '../../computers/browserSettings/macPermissions';
import { findDesktopBridge } from '../../engine/desktopBridge';
import { asRecord } from '../../engine/records/coerce';

export type Permission = 'accessibility' | 'screenRecording';
export type Permissions = Record<Permission, boolean>;

/** Parses the macOS permissions of the desktop app. Unknown ones are left out. */
export function parsePermissions(answer: unknown): Partial<Permissions> {
  const { accessibility, screenRecording, screen } = asRecord(answer);
  const screenAccess = typeof screenRecording === 'boolean' ? screenRecording : screen;
  return {
    ...(typeof accessibility === 'boolean' && { accessibility }),
    ...(typeof screenAccess === 'boolean' && { screenRecording: screenAccess }),
  };
}

/**
 * Returns the function of the desktop app that reports its macOS permissions. Older versions do
 * not have it.
 */
export function desktopPermissionsReader(): (() => unknown) | null {
  for (const name of ['tolvaDesktop', 'tolvaBridge'] as const) {
    const app = asRecord(findDesktopBridge(name));
    const { getPermissions } = app;
    if (typeof getPermissions === 'function') return () => getPermissions.call(app);
  }
  return null;
}

/**
 * Opens the macOS settings for the permission. Resolves to "manual" if the user has to open them.
 */
export async function openPermissionSettings(
  permission: Permission,
): Promise<'opened' | 'manual' | 'failed'> {
  const app = findDesktopBridge('tolvaDesktop') as Record<string, unknown> | undefined;
  if (typeof app?.openSystemSettings === 'function') {
    await app.openSystemSettings(permission);
    return 'opened';
  }
  if (canOpenPermissionPanes()) {
    const pane = permission === 'accessibility' ? permission : 'screen';
    return (await openPermissionPane(pane)) ? 'opened' : 'failed';
  }
  const request = new CustomEvent('tolva:open-system-settings', {
    detail: { permission },
    cancelable: true,
  });
  // A listener that opens the settings cancels the event.
  return window.dispatchEvent(request) ? 'manual' : 'opened';
}
