/*
 * Reads the published version file and compares it with an installed version. Values from the file
 * are checked on loading, so bridgeUpdateNeeded can rely on a version with a digit and no "v"
 * prefix. A null result means there is nothing to offer, be it a failed request, an unusable
 * version or an up-to-date app.
 */
import { fetchEngineJson } from '../../../engine/client/engineFetch';
import { compareVersions } from '../../../engine/compareVersions';
import { asRecord } from '../../../engine/records/coerce';
import { shortText } from '../../../engine/session';

const VERSION_FILE = '/updates/bridge/version.json';

/** The version of the bridge app that this deployment offers. */
export interface BridgeVersionInfo {
  version: string;
  /**
   * Null means no minimum, so an update is never required.
   */
  minSupportedVersion: string | null;
  /**
   * Null if the file gives no acceptable address; views then fall back to their general installer.
   */
  pkgUrl: string | null;
}

export interface BridgeUpdate {
  /** "required" if the installed version is below the oldest supported one. */
  kind: 'required' | 'available';
  /**
   * The installed version without its prefix, ready for display.
   */
  mac: string;
  latest: string;
  pkgUrl: string | null;
}

export const stripVersionPrefix = (version: string): string => version.replace(/^v/i, '');

function parseVersion(value: unknown): string | null {
  // Text without a digit, such as "new", cannot be compared and counts as missing.
  const version = shortText(value, 24);
  return version && /\d/.test(version) ? stripVersionPrefix(version) : null;
}

/**
 * Accepts https or a path under /updates/. Excluding spaces, quotes and angle brackets applies to
 * the whole address, and ".PKG" passes too.
 */
const isInstallerUrl = (value: unknown): value is string =>
  typeof value === 'string' && /^(https:\/\/|\/updates\/)[^\s"'<>]+\.pkg$/i.test(value);

/** Loads the version of the bridge app that users can download. Returns null if there is none. */
export async function fetchBridgeVersionInfo(): Promise<BridgeVersionInfo | null> {
  const { ok, body } = await fetchEngineJson(VERSION_FILE);
  if (!ok) return null;
  const { version: sent, minSupportedVersion, pkgUrl } = asRecord(body);
  const version = parseVersion(sent);
  if (!version) return null;
  return {
    version,
    minSupportedVersion: parseVersion(minSupportedVersion),
    pkgUrl: isInstallerUrl(pkgUrl) ? pkgUrl : null,
  };
}

export function bridgeUpdateNeeded(
  macVersion: string | null | undefined,
  latest: BridgeVersionInfo | null,
): BridgeUpdate | null {
  if (!macVersion || !/\d/.test(macVersion) || !latest) return null;
  const { version, minSupportedVersion, pkgUrl } = latest;
  const isTooOld = minSupportedVersion && compareVersions(macVersion, minSupportedVersion) < 0;
  // The minimum is checked first. With 2.0 installed and published but a minimum of 2.5, the
  // result is still "required".
  if (!isTooOld && compareVersions(macVersion, version) >= 0) return null;
  const kind = isTooOld ? 'required' : 'available';
  return { kind, mac: stripVersionPrefix(macVersion), latest: version, pkgUrl };
}
