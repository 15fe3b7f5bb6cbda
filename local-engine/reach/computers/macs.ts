import { Refusal } from '../../base/http/refusal';
import { newId, newToken } from '../../base/ids';
import type { Workspace } from '../../context';

/** By this a desktop app knows that it was given a credential. */
export const HOST_TOKEN_PREFIX = 'tvh_';
const SLEEP_SHOWS_AFTER_SEC = 25;

/** What the app on a Mac tells of it. */
export interface MacReport {
  online: boolean;
  paused: boolean;
  viewEnabled: boolean;
  controlEnabled: boolean;
  /** macOS has confirmed the two permissions. */
  tccValid: boolean;
  tcc: { accessibility: boolean; screenRecording: boolean };
}

export interface LinkedMac extends MacReport {
  deviceId: string;
  label: string;
  appVersion: string | null;
  lastSeenAt: number | null;
}

export const listMacs = (w: Workspace): LinkedMac[] =>
  w.db
    .all<{ record: string }>(
      'SELECT record FROM linkedMacs WHERE accountId = ? ORDER BY rowid',
      w.accountId,
    )
    .map(({ record }) => JSON.parse(record));

export function findMac(w: Workspace, deviceId: string): LinkedMac {
  const mac = listMacs(w).find((one) => one.deviceId === deviceId);
  // "Not found" would tell the page that there are no such calls here.
  if (!mac) throw new Refusal(410, 'device_unknown', 'This Mac is not linked to the account.');
  return mac;
}

/** Puts a Mac on the account. The app on it gets the credential, and nobody ever again. */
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
  w.db.run('DELETE FROM linkedMacs WHERE id = ?', findMac(w, deviceId).deviceId);
}

export function reportMac(w: Workspace, deviceId: string, report: Partial<MacReport>): void {
  const mac = { ...findMac(w, deviceId), ...report, lastSeenAt: w.clock.now() };
  w.db.run('UPDATE linkedMacs SET record = ? WHERE id = ?', JSON.stringify(mac), deviceId);
}

export const describeMac = (mac: LinkedMac) => ({
  ...mac,
  platform: 'darwin',
  sleepDetectLagSec: SLEEP_SHOWS_AFTER_SEC,
});

const statusOf = ({ paused, online }: LinkedMac) => {
  if (paused) return 'paused';
  return online ? 'online' : 'offline';
};

/** A Mac among all computers of the account. */
export const describeMacAsComputer = (mac: LinkedMac) => ({
  computerId: mac.deviceId,
  type: 'personal_bridge',
  label: mac.label,
  status: statusOf(mac),
  capabilities: { liveScreen: false, humanTakeover: false },
});

interface Gate {
  surface: 'mac' | 'cloud_browser' | null;
  deviceId: string | null;
}

/** Where the tools of a bot may work. */
export function readGate(w: Workspace, botId: string): Gate {
  const row = w.db.first<Gate>(
    'SELECT surface, macId AS deviceId FROM surfaceGates WHERE botId = ?',
    botId,
  );
  return row ?? { surface: null, deviceId: null };
}

export function setGate(w: Workspace, botId: string, { surface, deviceId }: Gate): void {
  w.db.run(
    `INSERT INTO surfaceGates (botId, surface, macId) VALUES (?, ?, ?)
      ON CONFLICT (botId) DO UPDATE SET surface = excluded.surface, macId = excluded.macId`,
    botId,
    surface,
    deviceId,
  );
}

const placeStates = { online: 'ready', paused: 'unreachable', offline: 'asleep' } as const;

/** The Mac on which a bot works that was sent to "this computer", among the places of the others. */
export function describeMacOf(w: Workspace, botId: string) {
  const macs = listMacs(w);
  const chosen = readGate(w, botId).deviceId;
  const mac =
    macs.find(({ deviceId }) => deviceId === chosen) ??
    macs.find((one) => statusOf(one) === 'online') ??
    macs[0];
  if (!mac) return {};
  return { state: placeStates[statusOf(mac)], computerId: mac.deviceId, name: mac.label };
}
