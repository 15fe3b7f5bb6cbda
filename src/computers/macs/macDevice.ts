import {
  asRecord,
  asTrue,
  collect,
  isNonBlankText,
  isNumber,
  isRecord,
  nonEmptyText,
  numberOrNull,
  type RawRecord,
} from '../../engine/records/coerce';
import type { HostInfo } from '../../engine/records/providerTypes';
import { cutText } from '../../engine/shortenText';
import { formatTime } from '../../i18n/formatTime';
import { translate } from '../../i18n/translate';

/**
 * Accepts ids that are safe in a URL path. "." and ".." are rejected, because they would lead to
 * another path.
 */
export const DEVICE_ID_RE = /^(?!\.\.?$)[A-Za-z0-9_.:-]{1,80}$/;
/** How long the engine takes to notice that a Mac is asleep. */
export const DEFAULT_SLEEP_LAG_SEC = 25;
const MAX_MACS = 5;

export interface MacDevice {
  deviceId: string;
  label: string;
  online: boolean;
  paused: boolean;
  lastSeenAt: number | null;
  sleepDetectLagSec: number;
  /** Whether macOS has confirmed the permissions in `tcc`. */
  tccValid: boolean;
  tcc: { accessibility: boolean; screenRecording: boolean };
  /** The switches that the user has set on the Mac itself. */
  viewEnabled: boolean;
  controlEnabled: boolean;
  appVersion: string | null;
}

export type MacDeviceState = 'online' | 'paused' | 'offline';

export const parseDeviceId = (value: unknown): string | null =>
  typeof value === 'string' && DEVICE_ID_RE.test(value) ? value : null;

/** Returns the value of the first field that exists, even if it is null. */
const pickField = (raw: RawRecord, ...names: string[]): unknown =>
  raw[names.find((name) => Object.hasOwn(raw, name)) ?? ''];

const isTruthyFlag = (value: unknown): boolean => asTrue(value) || value === 1 || value === 'true';

/** The engine sends milliseconds, seconds or a date string. */
function parseDeviceTime(value: unknown): number | null {
  if (isNumber(value)) {
    if (value <= 0) return null;
    return value < 1e12 ? value * 1000 : value;
  }
  return isNonBlankText(value) ? numberOrNull(Date.parse(value)) : null;
}

function parseSleepLag(value: unknown): number {
  const seconds = isNonBlankText(value) ? Number(value) : value;
  return isNumber(seconds) && seconds > 0 && seconds <= 600 ? seconds : DEFAULT_SLEEP_LAG_SEC;
}

function isRevoked(raw: RawRecord): boolean {
  return (
    parseDeviceTime(pickField(raw, 'revokedAt', 'revoked_at')) !== null || isTruthyFlag(raw.revoked)
  );
}

export function normalizeMacDevice(value: unknown): MacDevice | null {
  const raw = asRecord(value);
  const deviceId = parseDeviceId(pickField(raw, 'deviceId', 'device_id', 'id'));
  const platform = nonEmptyText(raw.platform) ?? 'darwin';
  if (!deviceId || isRevoked(raw) || !['darwin', 'macos'].includes(platform)) return null;

  const label = pickField(raw, 'label', 'name');
  const tcc = asRecord(raw.tcc);
  const tccValid = isTruthyFlag(pickField(raw, 'tccValid', 'tcc_valid'));
  const can = [raw.capabilities, raw.capabilities_json].find(isRecord) ?? {};
  const appVersion = nonEmptyText(pickField(raw, 'appVersion', 'app_version'));
  return {
    deviceId,
    label: cutText(typeof label === 'string' ? label.trim() : '', 80) || 'Mac',
    online: isTruthyFlag(raw.online),
    paused: isTruthyFlag(raw.paused),
    lastSeenAt: parseDeviceTime(pickField(raw, 'lastSeenAt', 'last_seen_at')),
    sleepDetectLagSec: parseSleepLag(pickField(raw, 'sleepDetectLagSec', 'sleep_detect_lag_sec')),
    tccValid,
    tcc: {
      accessibility: tccValid && isTruthyFlag(tcc.accessibility),
      screenRecording:
        tccValid && isTruthyFlag(pickField(tcc, 'screenRecording', 'screen_recording')),
    },
    viewEnabled:
      isTruthyFlag(pickField(raw, 'viewEnabled', 'view_enabled', 'view')) || isTruthyFlag(can.view),
    controlEnabled:
      isTruthyFlag(pickField(raw, 'controlEnabled', 'control_enabled', 'control')) ||
      isTruthyFlag(can.control),
    appVersion: appVersion && cutText(appVersion, 40),
  };
}

export function parseMacList(response: unknown): MacDevice[] {
  const { computers, devices } = asRecord(response);
  const known = new Set<string>();
  return collect(
    [response, computers, devices].find(Array.isArray),
    (value) => {
      const mac = normalizeMacDevice(value);
      if (!mac || known.has(mac.deviceId)) return null;
      known.add(mac.deviceId);
      return mac;
    },
    MAX_MACS,
  );
}

export function macDeviceState({ paused, online }: MacDevice): MacDeviceState {
  if (paused) return 'paused';
  return online ? 'online' : 'offline';
}

export const MAC_STATE_TONE = { online: 'success', paused: 'warning', offline: 'muted' } as const;

export const macStateText = (state: MacDeviceState): string =>
  ({
    online: translate('В сети'),
    paused: translate('На паузе'),
    offline: translate('Не в сети'),
  })[state];

/** The status text. For an offline Mac it includes when the Mac was last seen. */
export function macStatusText(mac: MacDevice): string {
  const state = macDeviceState(mac);
  if (state !== 'offline' || !mac.lastSeenAt) return macStateText(state);
  const value0 = formatTime(mac.lastSeenAt, {
    day: 'numeric',
    month: 'short',
    hour: '2-digit',
    minute: '2-digit',
  });
  return translate('Не в сети · был в {value0}', { value0 });
}

const findBest = (macs: MacDevice[], rank: (mac: MacDevice) => number): MacDevice | null =>
  macs.toSorted((a, b) => rank(b) - rank(a) || (b.lastSeenAt ?? 0) - (a.lastSeenAt ?? 0))[0] ??
  null;

/** The Mac on which a bot can work best. */
export const bestMac = (macs: MacDevice[]): MacDevice | null =>
  findBest(macs, (mac) => ['offline', 'paused', 'online'].indexOf(macDeviceState(mac)));

/** The most recently seen Mac. Online ones come first, paused or not. */
export const latestAccountMac = (macs: MacDevice[]): MacDevice | null =>
  findBest(macs, ({ online }) => Number(online));

/**
 * Whether the engine runs on a cloud host. Falls back to the page's host name if the engine does
 * not report it.
 */
export const hostIsCloud = (
  host: HostInfo | null | undefined,
  hostname = window.location.hostname,
): boolean =>
  host?.isCloudHost ??
  hostname.toLowerCase() === import.meta.env.VITE_TOLVA_CLOUD_HOST?.toLowerCase();
