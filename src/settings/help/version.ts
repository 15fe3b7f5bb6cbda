/*
 * Reads version data of uncertain shape and formats it for display. Engine responses go through
 * versionFieldsOf, which looks for each value in several places and gives null for bad ones. Then
 * readVersionInfo fills the gaps from RELEASE, and the two line functions produce text. Parsing a
 * value that was already parsed is harmless, so fields may pass through both steps.
 */
import { asRecord, type RawRecord } from '../../engine/records/coerce';
import { RELEASE } from '../../engine/release';

export interface VersionFields {
  tolvaVersion?: unknown;
  buildNumber?: unknown;
  engineVersion?: unknown;
}

export interface VersionInfo {
  /** Starts with "v". */
  tolvaVersion: string;
  buildNumber: number;
  engineVersion: string;
  /**
   * 'api' means that at least one field was valid. The others may still come from RELEASE.
   */
  source: 'api' | 'fallback';
}

/**
 * One to four groups of digits, up to two letters, then one optional suffix of up to 16
 * characters. The suffix may not contain another hyphen, so '8.4.6-rc-1' is invalid.
 */
const versionPattern = /^v?(\d{1,4}(?:\.\d{1,6}){0,3}[a-z]{0,2}(?:-[a-z\d][a-z\d.]{0,15})?)$/;

/** Returns the version without its "v", or null for an invalid value. */
export function parseVersion(value: unknown): string | null {
  if (typeof value !== 'string' && typeof value !== 'number') return null;
  const text = String(value)
    .trim()
    .replace(/^tolva\s+/i, '')
    .replace(/^V/, 'v');
  // The pattern contains only lower-case letters, but the part after a hyphen may also have
  // capital ones.
  const [number = '', ...rest] = text.split('-');
  // Lower case is used for the test alone: '8.4.6-RC1' is checked as '8.4.6-rc1' but returned with
  // its capitals.
  const found = versionPattern.exec([number, ...rest.map((part) => part.toLowerCase())].join('-'));
  return found ? text.replace(/^v/, '') : null;
}

export function parseBuildNumber(value: unknown): number | null {
  // A string in the expected form becomes a number, such as '#42' to 42. Anything else stays as it
  // is, so '-3' is still a string below and fails the integer check.
  const number =
    typeof value === 'string' && /^#?\d{1,9}$/.test(value.trim())
      ? Number(value.trim().replace('#', ''))
      : value;
  // The upper bound gives numbers the same limit of nine digits that the pattern sets for strings.
  // Zero is refused.
  const isBuild = Number.isSafeInteger(number) && Number(number) > 0 && Number(number) < 1e9;
  return isBuild ? Number(number) : null;
}

/**
 * Top-level names come before those in the build object, and presence alone decides. With {
 * buildNumber: 'x', sequence: 7 } the 'x' is picked, and the later parsing gives null instead of
 * trying 7.
 */
const firstPresent = (record: RawRecord, build: RawRecord, names: [string[], string[]]): unknown =>
  [...names[0].map((name) => record[name]), ...names[1].map((name) => build[name])].find(
    (value) => value !== undefined && value !== null,
  );

/** Reads the versions from an engine response. Missing or invalid versions are null. */
export function versionFieldsOf(response: unknown) {
  const record = asRecord(response);
  const build = asRecord(record.build);
  const version = parseVersion(
    firstPresent(record, build, [['tolvaVersion'], ['tolvaVersion', 'version']]),
  );
  // The "v" is added to the Tolva version alone, and a null version stays null instead of becoming
  // the text "vnull".
  return {
    tolvaVersion: version && `v${version}`,
    buildNumber: parseBuildNumber(
      firstPresent(record, build, [
        ['buildNumber', 'sequence'],
        ['buildNumber', 'number', 'sequence'],
      ]),
    ),
    engineVersion: parseVersion(
      firstPresent(record, build, [['engineVersion'], ['engineVersion']]) ??
        asRecord(record.engine).version,
    ),
  };
}

export function readVersionInfo(fields: VersionFields = {}): VersionInfo {
  // Parsing removes a leading "v", so 'v9.1' from versionFieldsOf becomes '9.1' and does not end
  // up as 'vv9.1' below.
  const version = parseVersion(fields.tolvaVersion);
  const build = parseBuildNumber(fields.buildNumber);
  const engine = parseVersion(fields.engineVersion);
  return {
    tolvaVersion: `v${version ?? RELEASE.version}`,
    buildNumber: build ?? RELEASE.build,
    engineVersion: engine ?? RELEASE.engine,
    source: version || build || engine ? 'api' : 'fallback',
  };
}

export const versionLine = ({ tolvaVersion, buildNumber }: VersionInfo): string =>
  `Tolva ${tolvaVersion} · build #${buildNumber}`;

/** Returns the version details for support requests. They contain no personal data. */
export function versionDetailsLine(fields: VersionFields, isDesktop: boolean): string {
  const { tolvaVersion, buildNumber, engineVersion } = readVersionInfo(fields);
  const shell = isDesktop ? 'desktop' : 'web';
  return `Tolva ${tolvaVersion} (build #${buildNumber} · ${shell} · engine ${engineVersion})`;
}
