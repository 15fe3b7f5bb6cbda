import type { ProviderInstance } from '../../engine/records/providerTypes';
import { detectPlatform, installerUrl } from '../../shell/device/installer';
import { isDesktopShell } from '../../shell/device/probe';

/**
 * Whether the page runs in a normal browser and not in the desktop app. It then cannot start
 * programs on the user's computer.
 */
export function isCloudSurface(): boolean {
  const surface = new URLSearchParams(window.location.search).get('surface');
  if (surface === 'cloud' || surface === 'desktop') return surface === 'cloud';
  return !isDesktopShell();
}

const desktopAgents = /\b(?:(?:factory[ -]?)?droid|command[ _-]?code|kiro|devin|qoder)\b/i;

/** Whether only the desktop app can run the agent. */
export const isUnsupportedAgent = ({ instanceId, displayName }: ProviderInstance): boolean =>
  desktopAgents.test(`${instanceId} ${displayName}`);

/**
 * Returns the address of the installer for this device. Phones and Linux have none, so they get
 * the one for Macs with Apple Silicon.
 */
export function desktopInstallerForPlatform(): string {
  const platform = detectPlatform();
  const isOther =
    platform === 'windows' || platform === 'mac-intel' || platform === 'mac-universal';
  return installerUrl(isOther ? platform : 'mac-arm');
}
