/*
 * Fetches the engine's update answer and reduces its various field names to one UpdateStatus.
 * Texts, links and numbers are checked on the way, and what fails a check becomes null or a
 * default. Severity is settled first, because the phase depends on it, and the phase then helps to
 * decide whether an update is available.
 */
import { cloudOrigins } from '../../engine/client/addresses';
import { asRecord, oneOf, type RawRecord } from '../../engine/records/coerce';
import type { UpdateStatus } from '../../engine/records/updates';
import { versionFieldsOf } from '../help/version';
import { fetchJsonCapped } from './fetchJsonCapped';

/** Stands for a version that the engine has not told. */
const unknownVersion = 'Tolva 2A';

/**
 * The cloud address is read once, when the module loads, and stays null if no cloud origin is
 * known then.
 */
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
 * Allows 1 to 40 characters, starting with a letter or digit. '2.0.1-beta' passes, while '<3>'
 * gives null.
 */
export function cleanVersionText(value: unknown): string | null {
  const text = typeof value === 'string' ? value.trim() : '';
  return /^[a-z\d][a-z\d ._+-]{0,39}$/i.test(text) ? text : null;
}

/** An installer comes from this page's own place or from the cloud, and from nowhere else. */
export function safeUpdateLink(link: unknown, page = window.location.origin): string | null {
  if (typeof link !== 'string' || link.length > 2048 || !URL.canParse(link, page)) return null;
  const url = new URL(link, page);
  // The protocol test is needed besides the origin: a blob: address reports the origin of the page
  // that made it.
  const isOwn = url.origin === new URL(page).origin && /^https?:$/.test(url.protocol);
  const isCloud =
    url.protocol === 'https:' &&
    cloudOrigins().some((origin) => new URL(origin).hostname === url.hostname);
  return isOwn || isCloud ? url.href : null;
}

/**
 * Skips only undefined and null, so false, 0 and an empty string count as present.
 */
const present = (...values: unknown[]): unknown =>
  values.find((value) => value !== undefined && value !== null);

/**
 * 'available' is not in this list, so an answer that names it has its phase worked out from the
 * versions.
 */
const toldPhases = ['downloading', 'ready', 'error', 'current'] as const;

function phaseOf(
  answer: RawRecord,
  severity: UpdateStatus['severity'],
  current: string | null,
  latest: string | null,
): UpdateStatus['phase'] {
  // Comes before the told phase, so a mandatory update is 'available' even if the answer says
  // 'downloading'.
  if (severity === 'mandatory') return 'available';
  const told = oneOf(present(answer.phase, answer.state), toldPhases);
  if (told) return told;
  if (!current || !latest) return 'unknown';
  if (current !== latest) return 'available';
  // Equal versions alone do not prove that nothing newer exists; the answer must also say ok.
  return answer.ok === true ? 'current' : 'unknown';
}

/** Makes a status of whatever the engine says. The HTTP status 426 alone asks for an update. */
export function normalizeUpdateStatus(value: unknown, httpStatus = 200): UpdateStatus {
  const answer = asRecord(value);
  const policy = asRecord(answer.policy);
  const told = oneOf(present(answer.severity, policy.severity), ['mandatory', 'critical'] as const);
  // Status 426 outranks any severity in the body. Without it, an unrecognized severity counts as
  // 'routine'.
  const severity = httpStatus === 426 ? 'mandatory' : (told ?? 'routine');
  const current = cleanVersionText(present(answer.currentVersion, answer.clientVersion));
  const latest = cleanVersionText(
    present(answer.latestVersion, answer.version, policy.version, policy.tag_name),
  );
  const phase = phaseOf(answer, severity, current, latest);
  // Differing versions are overruled by a told phase 'current', but still count as an update in
  // phase 'error'.
  const isOlder = current !== null && latest !== null && current !== latest;
  const { progress } = answer;
  return {
    currentVersion: current ?? unknownVersion,
    latestVersion: latest,
    minSupportedVersion: cleanVersionText(
      present(answer.minSupportedVersion, policy.minSupportedVersion),
    ),
    severity,
    phase,
    updateAvailable:
      answer.updateAvailable === true ||
      severity !== 'routine' ||
      phase === 'downloading' ||
      phase === 'ready' ||
      (isOlder && phase !== 'current' && phase !== 'unknown'),
    progress:
      typeof progress === 'number' && Number.isFinite(progress)
        ? Math.min(100, Math.max(0, progress))
        : null,
    downloadUrl: safeUpdateLink(
      present(answer.downloadUrl, answer.updateUrl, asRecord(policy.artifact).url, policy.html_url),
    ),
    browserFallbackUrl:
      safeUpdateLink(
        present(answer.browserFallbackUrl, asRecord(answer.sidebarButtonModel).browserFallbackUrl),
      ) ?? UPDATE_STATUS_DEFAULT.browserFallbackUrl,
    lastCheckedAt: Date.now(),
    ...versionFieldsOf(answer),
  };
}

export async function fetchUpdateStatus(): Promise<UpdateStatus> {
  const { ok, status, value } = await fetchJsonCapped('/api/tolva-updates/status');
  // A 426 is let through although it is not ok, because it carries the demand to update. Other
  // failures throw and yield no status.
  if (!ok && status !== 426) throw new Error(`Update status HTTP ${status}`);
  return normalizeUpdateStatus(value, status);
}
