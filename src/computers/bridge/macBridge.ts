import { findDesktopBridge } from '../../engine/desktopBridge';
import { asRecord } from '../../engine/records/coerce';

/** The credential that the desktop app needs to connect this computer. */
export interface BridgeHostCredential {
  hostToken: string;
  deviceId: string | null;
  label: string | null;
  wsUrl: string | null;
}

interface PairingRequest {
  label: string;
  appVersion: string | null;
  platform: string;
}

interface PairingPoll {
  deviceCode: string;
  mode: 'connect' | 'handoff';
  disableStandaloneAutostart?: boolean;
  label: string;
}

/** The API of the desktop app that links this computer to the cloud. */
export interface MacBridge {
  getStatus(): unknown;
  saveCredential(credential: BridgeHostCredential): unknown;
  setPermissions(permissions: { viewEnabled?: boolean; controlEnabled?: boolean }): unknown;
  setKeepAwake(isOn: boolean): unknown;
  pause(reason: 'user_kill_switch' | 'user_unlink'): unknown;
  resume(): unknown;
  checkTcc(): unknown;
  // Older versions of the app lack the following methods.
  getConflictStatus?(): unknown;
  onStatusChange?(listener: (status: unknown) => void): unknown;
  startDevicePairing?(computer: PairingRequest): unknown;
  pollDevicePairing?(options: PairingPoll): unknown;
  handoffFromStandalone?(
    handoffOptions: { disableStandaloneAutostart: boolean } & Partial<BridgeHostCredential>,
  ): unknown;
}

const requiredMethods = [
  'getStatus',
  'saveCredential',
  'setPermissions',
  'setKeepAwake',
  'pause',
  'resume',
  'checkTcc',
];

/** Returns null outside the desktop app, and if the app lacks a required method. */
export function getMacBridge(page: object = window): MacBridge | null {
  const bridge = asRecord(findDesktopBridge('tolvaMacBridge', page));
  const isComplete = requiredMethods.every((name) => typeof bridge[name] === 'function');
  return isComplete ? (bridge as unknown as MacBridge) : null;
}
