/*
 * Gets the update status from the engine and converts it to the single form that the settings
 * screens display. The response may use several names for a field and may nest some of them under
 * policy; the first one present is taken and then checked. Severity feeds the phase, and both feed
 * updateAvailable, so they are computed in that order. Network and HTTP failures reach the caller
 * as exceptions, except for status 426.
 */
import { cloudOrigins } from '../../engine/client/addresses';
import { asRecord, oneOf, type RawRecord } from '../../engine/records/coerce';
import type { UpdateStatus } from '../../engine/records/updates';
import { versionFieldsOf } from '../help/version';
import { fetchJsonCapped } from './fetchJsonCapped';

/** Shown if the engine has not reported its version. */
const unknownVersion = 'Tolva 2A';

export const UPDATE_STATUS_DEFAULT: UpdateStatus = {
  currentVersion: unknownVersion,
  latestVersion: null,
  minSupportedVersion: null,
  severity: 'routine',
  phase: 'unknown',
  updateAvailable: false,
  progress: null,
  downloadUrl: null,
  browserFallbackUrl: cloudOrigins()[0] ?? null,
  lastCheckedAt: null,
};

/**
 * Surrounding spaces are trimmed before the check. Anything that is not a string, is empty or is
 * longer than 40 characters gives null.
 */
export function cleanVersionText(value: unknown): string | null {
  const text = typeof value === 'string' ? value.trim() : '';
  return /^[a-z\d][a-z\d ._+-]{0,39}$/i.test(text) ? text : null;
}

/** Accepts only links to the origin of this page and to the cloud. */
export function safeUpdateLink(link: unknown, page = window.location.origin): string | null {
  if (typeof link !== 'string' || link.length > 2048 || !URL.canParse(link, page)) return null;
  const url = new URL(link, page);
  const isOwn = url.origin === new URL(page).origin && /^https?:$/.test(url.protocol);
  // Compares host names rather than origins, so a cloud link with another port such as 8443 is
  // accepted, but only over https.
  const isCloud =
    url.protocol === 'https:' &&
    cloudOrigins().some((origin) => new URL(origin).hostname === url.hostname);
  return isOwn || isCloud ? url.href : null;
}

/**
 * Picks by presence, not by validity: if latestVersion is '<3>', a valid version field beside it
 * is not tried.
 */
const firstPresent = (...values: unknown[]): unknown =>
  values.find((value) => value !== undefined && value !== null);

const reportedPhases = ['downloading', 'ready', 'error', 'current'] as const;

/**
 * Decides in a fixed order: mandatory severity, the phase the engine reports, then the two
 * versions. Current '2' and latest '3' give 'available'; if either is missing, the result is
 * 'unknown'.
 */
function getPhase(
  response: RawRecord,
  severity: UpdateStatus['severity'],
  current: string | null,
  latest: string | null,
): UpdateStatus['phase'] {
  if (severity === 'mandatory') return 'available';
  const reported = oneOf(firstPresent(response.phase, response.state), reportedPhases);
  if (reported) return reported;
  if (!current || !latest) return 'unknown';
  if (current !== latest) return 'available';
  // Two equal versions give 'current' only with ok set to true, so the interface does not claim
  // more than the engine has confirmed.
  return response.ok === true ? 'current' : 'unknown';
}

/**
 * Parses the engine's response in any known format. The HTTP status 426 means that an update is
 * required.
 */
export function normalizeUpdateStatus(value: unknown, httpStatus = 200): UpdateStatus {
  const response = asRecord(value);
  const policy = asRecord(response.policy);
  const reported = oneOf(firstPresent(response.severity, policy.severity), [
    'mandatory',
    'critical',
  ] as const);
  // The HTTP status is tested first, so a 426 is mandatory even with an empty or unreadable body.
  const severity = httpStatus === 426 ? 'mandatory' : (reported ?? 'routine');
  const current = cleanVersionText(firstPresent(response.currentVersion, response.clientVersion));
  const latest = cleanVersionText(
    firstPresent(response.latestVersion, response.version, policy.version, policy.tag_name),
  );
  const phase = getPhase(response, severity, current, latest);
  // This comparison counts only if the phase is neither 'current' nor 'unknown'. With versions '2'
  // and '3', a reported 'current' means no update, while 'error' still leaves one available.
  const isOlder = current !== null && latest !== null && current !== latest;
  // Clamped below to the range 0 to 100, so 140 becomes 100 and -5 becomes 0. A value that is not
  // a finite number becomes null, not 0.
  const { progress } = response;
  // The fields from versionFieldsOf are spread last, so they replace fields of the same name set
  // above them.
  return {
    currentVersion: current ?? unknownVersion,
    latestVersion: latest,
    minSupportedVersion: cleanVersionText(
      firstPresent(response.minSupportedVersion, policy.minSupportedVersion),
    ),
    severity,
    phase,
    updateAvailable:
      response.updateAvailable === true ||
      severity !== 'routine' ||
      phase === 'downloading' ||
      phase === 'ready' ||
      (isOlder && phase !== 'current' && phase !== 'unknown'),
    progress:
      typeof progress === 'number' && Number.isFinite(progress)
        ? Math.min(100, Math.max(0, progress))
        : null,
    downloadUrl: safeUpdateLink(
      firstPresent(
        response.downloadUrl,
        response.updateUrl,
        asRecord(policy.artifact).url,
        policy.html_url,
      ),
    ),
    browserFallbackUrl:
      safeUpdateLink(
        firstPresent(
          response.browserFallbackUrl,
          asRecord(response.sidebarButtonModel).browserFallbackUrl,
        ),
      ) ?? UPDATE_STATUS_DEFAULT.browserFallbackUrl,
    lastCheckedAt: Date.now(),
    ...versionFieldsOf(response),
  };
}

export async function fetchUpdateStatus(): Promise<UpdateStatus> {
  const { ok, status, value } = await fetchJsonCapped('/api/tolva-updates/status');
  // For a 426 the value may be null, which normalizeUpdateStatus accepts. Any other error status
  // must throw here, or its body would be read as a routine status.
  if (!ok && status !== 426) throw new Error(`Update status HTTP ${status}`);
  return normalizeUpdateStatus(value, status);
}
