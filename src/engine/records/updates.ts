export interface UpdateStatus {
  currentVersion: string;
  latestVersion: string | null;
  minSupportedVersion: string | null;
  severity: 'mandatory' | 'critical' | 'routine';
  phase: 'available' | 'downloading' | 'ready' | 'error' | 'current' | 'unknown';
  updateAvailable: boolean;
  /** From 0 to 100 during a download. */
  progress: number | null;
  downloadUrl: string | null;
  /** The page on which the user can continue in a browser; null if this build has none. */
  browserFallbackUrl: string | null;
  lastCheckedAt: number | null;
  tolvaVersion?: string | null;
  buildNumber?: number | null;
  engineVersion?: string | null;
}

export type NewsChannel = 'security' | 'product' | 'partner';

/** A news item in the language of the interface. */
export interface Announcement {
  id: string;
  channel: NewsChannel;
  title: string;
  bullets: string[];
  startsAt: number;
  endsAt: number | null;
  url: string | null;
}
