import { canOpenPermissionPanes, openPermissionPane } from '../../computers/host/macPermissions';
import { findDesktopBridge } from '../../engine/desktopBridge';
import { asRecord } from '../../engine/records/coerce';

export type Permission = 'accessibility' | 'screenRecording';
export type Permissions = Record<Permission, boolean>;

/** What macOS allows the desktop app, as far as the answer tells. */
export function readPermissions(answer: unknown): Partial<Permissions> {
  const { accessibility, screenRecording, screen } = asRecord(answer);
  const seesScreen = typeof screenRecording === 'boolean' ? screenRecording : screen;
  return {
    ...(typeof accessibility === 'boolean' && { accessibility }),
    ...(typeof seesScreen === 'boolean' && { screenRecording: seesScreen }),
  };
}

/** The desktop app's own function that tells what macOS allows it; not every version has one. */
export function desktopPermissionsReader(): (() => unknown) | null {
  for (const name of ['tolvaDesktop', 'tolvaBridge'] as const) {
    const app = asRecord(findDesktopBridge(name));
    const { getPermissions } = app;
    if (typeof getPermissions === 'function') return () => getPermissions.call(app);
  }
  return null;
}

/** Opens the pane in which the user allows it; "manual" where only the user can find the way. */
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
  const wish = new CustomEvent('tolva:open-system-settings', {
    detail: { permission },
    cancelable: true,
  });
  // Whoever opens the pane cancels the event.
  return window.dispatchEvent(wish) ? 'manual' : 'opened';
}
