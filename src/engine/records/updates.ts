/** What is known of newer releases. */
export interface UpdateStatus {
  currentVersion: string;
  latestVersion: string | null;
  minSupportedVersion: string | null;
  severity: 'mandatory' | 'critical' | 'routine';
  phase: 'available' | 'downloading' | 'ready' | 'error' | 'current' | 'unknown';
  updateAvailable: boolean;
  /** From 0 to 100, while something is downloaded. */
  progress: number | null;
  downloadUrl: string | null;
  /** Where to go on in a browser; null where this build knows no such place. */
  browserFallbackUrl: string | null;
  lastCheckedAt: number | null;
  tolvaVersion?: string | null;
  buildNumber?: number | null;
  engineVersion?: string | null;
}

export type NewsChannel = 'security' | 'product' | 'partner';

/** A card of news, in the language of the interface. */
export interface Announcement {
  id: string;
  channel: NewsChannel;
  title: string;
  bullets: string[];
  startsAt: number;
  endsAt: number | null;
  url: string | null;
}
