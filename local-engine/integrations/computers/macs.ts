/*
 * Keeps the linked Macs of an account as JSON records in one table and converts them to the shapes
 * that the endpoints return. Unlinking and reporting look the Mac up with `findMac` first, so an
 * unknown id fails before anything is written. A second table holds the chosen surface and Mac for
 * each bot, and `describeBotMac` combines both tables.
 */
import { ApiError } from '../../base/http/apiError';
import { newId, newToken } from '../../base/ids';
import type { Workspace } from '../../context';

/** The desktop app recognises its credential by this prefix. */
export const HOST_TOKEN_PREFIX = 'tvh_';
const SLEEP_DETECTION_SEC = 25;

export interface MacReport {
  online: boolean;
  paused: boolean;
  viewEnabled: boolean;
  controlEnabled: boolean;
  /** Whether macOS has granted both permissions in `tcc`. */
  tccValid: boolean;
  tcc: { accessibility: boolean; screenRecording: boolean };
}

export interface LinkedMac extends MacReport {
  deviceId: string;
  label: string;
  appVersion: string | null;
  /**
   * Null until the first report arrives.
   */
  lastSeenAt: number | null;
}

/**
 * The order is that of linking, on which the last fallback in `describeBotMac` relies. The id of
 * the row is set last, so it wins over the one in the record.
 */
export const listMacs = (w: Workspace): LinkedMac[] =>
  w.db
    .all<{ id: string; record: string }>(
      'SELECT id, record FROM linkedMacs WHERE accountId = ? ORDER BY rowid',
      w.accountId,
    )
    .map(({ id, record }) => ({ ...JSON.parse(record), deviceId: id }));

/**
 * Searches only the Macs of this account, so the id of another account's Mac counts as unknown.
 */
export function findMac(w: Workspace, deviceId: string): LinkedMac {
  const mac = listMacs(w).find((one) => one.deviceId === deviceId);
  // The client would take a 404 to mean that the engine lacks this endpoint.
  if (!mac) throw new ApiError(410, 'device_unknown', 'This Mac is not linked to the account.');
  return mac;
}

/**
 * Links a Mac to the account. The returned credential is not stored, so it cannot be read again.
 */
export function linkMac(
  w: Workspace,
  { label, appVersion }: Pick<LinkedMac, 'label' | 'appVersion'>,
) {
  const deviceId = newId();
  const mac: LinkedMac = {
    deviceId,
    label,
    appVersion,
    lastSeenAt: null,
    online: false,
    paused: false,
    viewEnabled: false,
    controlEnabled: false,
    tccValid: false,
    tcc: { accessibility: false, screenRecording: false },
  };
  w.db.run(
    'INSERT INTO linkedMacs (id, accountId, record) VALUES (?, ?, ?)',
    deviceId,
    w.accountId,
    JSON.stringify(mac),
  );
  return { hostToken: HOST_TOKEN_PREFIX + newToken(), deviceId, label, wsUrl: '' };
}

export function unlinkMac(w: Workspace, deviceId: string): void {
  const { deviceId: id } = findMac(w, deviceId);
  w.db.run('DELETE FROM linkedMacs WHERE id = ? AND accountId = ?', id, w.accountId);
}

/**
 * Merges the report into the stored record: `{ paused: true }` changes only `paused` and
 * `lastSeenAt`. The merge is shallow, so a given `tcc` replaces the old one as a whole.
 */
export function reportMac(w: Workspace, deviceId: string, report: Partial<MacReport>): void {
  const mac = { ...findMac(w, deviceId), ...report, lastSeenAt: w.clock.now() };
  const sql = 'UPDATE linkedMacs SET record = ? WHERE id = ? AND accountId = ?';
  w.db.run(sql, JSON.stringify(mac), deviceId, w.accountId);
}

export const describeMac = (mac: LinkedMac) => ({
  ...mac,
  platform: 'darwin',
  sleepDetectLagSec: SLEEP_DETECTION_SEC,
});

/**
 * A pause takes precedence: a Mac that is both paused and online is `paused`.
 */
const getStatus = ({ paused, online }: LinkedMac) => {
  if (paused) return 'paused';
  return online ? 'online' : 'offline';
};

export const describeMacAsComputer = (mac: LinkedMac) => ({
  computerId: mac.deviceId,
  type: 'personal_bridge',
  label: mac.label,
  status: getStatus(mac),
  capabilities: { liveScreen: false, humanTakeover: false },
});

interface SurfaceGate {
  surface: 'mac' | 'cloud_browser' | null;
  deviceId: string | null;
}

/**
 * A bot without a row gets the same result as one whose gate was saved with nulls.
 */
export function readSurfaceGate(w: Workspace, botId: string): SurfaceGate {
  const row = w.db.first<SurfaceGate>(
    'SELECT surface, macId AS deviceId FROM surfaceGates WHERE botId = ?',
    botId,
  );
  return row ?? { surface: null, deviceId: null };
}

/**
 * Keeps one row for each bot, so a second choice overwrites the first. The upsert needs `botId` to
 * be unique in the table.
 */
export function saveSurfaceGate(
  w: Workspace,
  botId: string,
  { surface, deviceId }: SurfaceGate,
): void {
  w.db.run(
    `INSERT INTO surfaceGates (botId, surface, macId) VALUES (?, ?, ?)
      ON CONFLICT (botId) DO UPDATE SET surface = excluded.surface, macId = excluded.macId`,
    botId,
    surface,
    deviceId,
  );
}

/**
 * `describeBotMac` looks up the result of `getStatus` here, so a new status needs an entry.
 */
const workplaceStates = { online: 'ready', paused: 'unreachable', offline: 'asleep' } as const;

/** Describes the Mac that a bot works on: the chosen one, else one that is online. */
export function describeBotMac(w: Workspace, botId: string) {
  // The chosen Mac is used even if it is offline while another is online; the bot is then
  // `asleep`. Without a valid choice, the first online Mac is taken, then the one linked first. An
  // account without Macs gets an empty object.
  const macs = listMacs(w);
  const chosenId = readSurfaceGate(w, botId).deviceId;
  const mac =
    macs.find(({ deviceId }) => deviceId === chosenId) ??
    macs.find((one) => getStatus(one) === 'online') ??
    macs[0];
  if (!mac) return {};
  return { state: workplaceStates[getStatus(mac)], computerId: mac.deviceId, name: mac.label };
}
