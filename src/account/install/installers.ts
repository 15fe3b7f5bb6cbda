/*
 * Maps a platform to the kind of installation to offer, with `other` for platforms that have no
 * entry, and lists the installers that can be downloaded. `dmg` is in the list, but the mapping
 * never yields it.
 */
import { installerLink, type Platform } from '../../shell/device/installer';

type InstallerId = 'pkg' | 'dmg' | 'exe' | 'apk';
export type InstallerKind = Exclude<InstallerId, 'dmg'> | 'ios-pwa' | 'other';

const kinds: Partial<Record<Platform, InstallerKind>> = {
  'mac-arm': 'pkg',
  // The chip is unknown, and most current Macs have Apple Silicon.
  'mac-universal': 'pkg',
  windows: 'exe',
  android: 'apk',
  ios: 'ios-pwa',
};
export const installerKind = (platform: Platform): InstallerKind => kinds[platform] ?? 'other';

/**
 * Two entries have the same label, so a caller needs `id` to tell them apart.
 */
export const installerOptions = (): { id: InstallerId; label: string; url: string }[] => [
  { id: 'pkg', label: 'Mac · Apple Silicon', url: installerLink('mac-arm', 'pkg') },
  { id: 'dmg', label: 'Mac · Apple Silicon', url: installerLink('mac-arm', 'dmg') },
  { id: 'exe', label: 'Windows x64', url: installerLink('windows', 'exe') },
  { id: 'apk', label: 'Android', url: installerLink('android', 'apk') },
];
