/*
 * Reaches the desktop app around the page to open macOS permission panes, request permissions or
 * relaunch. Each action looks up the bridge objects at the moment of the call and runs through
 * succeeds, which turns a missing method, an exception or a rejected promise into false.
 */
import {
  type DesktopBridge,
  findDesktopBridge,
  type PermissionPane,
} from '../../engine/desktopBridge';

export const getTolvaBridgeObject = (): DesktopBridge | undefined =>
  findDesktopBridge('tolvaBridge');

/**
 * Returns the desktop app's object that can request macOS permissions. Depending on the app's
 * version it has one of two names.
 */
export const getPermissionsOpener = (): DesktopBridge | undefined =>
  [getTolvaBridgeObject(), findDesktopBridge('tolvaDesktop')].find(
    (bridge) => bridge?.openSystemSettings || bridge?.requestMacPermissions,
  );

export const canOpenPermissionPanes = (): boolean =>
  Boolean(getPermissionsOpener()?.openSystemSettings || getTolvaBridgeObject()?.permOpenSettings);

/**
 * Awaiting covers plain and promise-returning methods alike. True means only that the call did not
 * fail, not that a permission was granted.
 */
async function succeeds(call: (() => unknown) | undefined): Promise<boolean> {
  if (!call) return false;
  try {
    await call();
    return true;
  } catch {
    return false;
  }
}

export function openPermissionPane(pane: PermissionPane): Promise<boolean> {
  const opener = getPermissionsOpener();
  const bridge = getTolvaBridgeObject();
  if (opener?.openSystemSettings) return succeeds(() => opener.openSystemSettings?.(pane));
  // Without the method, the && passes undefined on and the answer is false; a bare optional call
  // would do nothing and still count as a success.
  return succeeds(bridge?.permOpenSettings && (() => bridge.permOpenSettings?.(pane)));
}

export function askMacPermissions(): Promise<boolean> {
  const opener = getPermissionsOpener();
  return succeeds(opener?.requestMacPermissions && (() => opener.requestMacPermissions?.()));
}

export function relaunchApp(): Promise<boolean> {
  const bridge = getTolvaBridgeObject();
  return succeeds(bridge?.relaunch && (() => bridge.relaunch?.()));
}
