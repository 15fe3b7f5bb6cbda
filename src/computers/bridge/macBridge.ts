import { findDesktopBridge } from '../../engine/desktopBridge';
import { asRecord } from '../../engine/records/coerce';

/** What the desktop app is given to connect this computer. */
export interface BridgeHostCredential {
  hostToken: string;
  deviceId: string | null;
  label: string | null;
  wsUrl: string | null;
}

interface NewPairing {
  label: string;
  appVersion: string | null;
  platform: string;
}

interface PairingLook {
  deviceCode: string;
  mode: 'connect' | 'handoff';
  disableStandaloneAutostart?: boolean;
  label: string;
}

/** The part of the desktop app that links this computer to the cloud. */
export interface MacBridge {
  getStatus(): unknown;
  saveCredential(credential: BridgeHostCredential): unknown;
  setPermissions(permissions: { viewEnabled?: boolean; controlEnabled?: boolean }): unknown;
  setKeepAwake(isOn: boolean): unknown;
  pause(reason: 'user_kill_switch' | 'user_unlink'): unknown;
  resume(): unknown;
  checkTcc(): unknown;
  // Not every version has the rest.
  getConflictStatus?(): unknown;
  onStatusChange?(listener: (status: unknown) => void): unknown;
  startDevicePairing?(computer: NewPairing): unknown;
  pollDevicePairing?(look: PairingLook): unknown;
  handoffFromStandalone?(
    wanted: { disableStandaloneAutostart: boolean } & Partial<BridgeHostCredential>,
  ): unknown;
}

const needed = [
  'getStatus',
  'saveCredential',
  'setPermissions',
  'setKeepAwake',
  'pause',
  'resume',
  'checkTcc',
];

/** Null outside the desktop app, and in one that can do too little. */
export function getMacBridge(page: object = window): MacBridge | null {
  const bridge = asRecord(findDesktopBridge('tolvaMacBridge', page));
  const isWhole = needed.every((name) => typeof bridge[name] === 'function');
  return isWhole ? (bridge as unknown as MacBridge) : null;
}
