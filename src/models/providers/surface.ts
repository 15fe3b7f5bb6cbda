import type { ProviderInstance } from '../../engine/records/providerTypes';
import { detectPlatform, installerUrl } from '../../shell/device/installer';
import { isDesktopShell } from '../../shell/device/probe';

/** Whether this page runs away from the computer on which programs could be started. */
export function isCloudSurface(): boolean {
  const surface = new URLSearchParams(window.location.search).get('surface');
  if (surface === 'cloud' || surface === 'desktop') return surface === 'cloud';
  return !isDesktopShell();
}

const desktopAgents = /\b(?:(?:factory[ -]?)?droid|command[ _-]?code|kiro|devin|qoder)\b/i;

/** Agents that only the desktop app can run. */
export const isUnsupportedAgent = ({ instanceId, displayName }: ProviderInstance): boolean =>
  desktopAgents.test(`${instanceId} ${displayName}`);

/** The desktop app for this computer; for anything that is no computer the one of newer Macs. */
export function desktopInstallerForPlatform(): string {
  const platform = detectPlatform();
  const isOther =
    platform === 'windows' || platform === 'mac-intel' || platform === 'mac-universal';
  return installerUrl(isOther ? platform : 'mac-arm');
}
