/*
 * Gives the page one adapter for reading and controlling the Mac it runs on. getBridgeAdapter
 * finds the object that the desktop app has put into the page: one with getStatus is wrapped by
 * adaptMacBridge, while one kept under tolvaDesktop is handed out as it is. State passes through
 * two steps: readMacBridgeState turns the app's own status into the common fields, and
 * normalizeMacBridgeState then checks those fields, whichever kind of bridge they came from.
 * Adapters are remembered per bridge object, so repeated lookups return the same one.
 */
import { findDesktopBridge } from '../../engine/desktopBridge';
import {
  asRecord,
  asSentText,
  asTrue,
  cutText,
  isRecord,
  nonEmptyText,
  type RawRecord,
} from '../../engine/records/coerce';
import { readDeviceId } from './macDevice';

/** What the desktop app tells of the Mac that the page runs on. */
export interface MacBridgeState {
  enrolled: boolean;
  deviceId: string | null;
  label: string | null;
  connected: boolean;
  paused: boolean;
  viewEnabled: boolean;
  controlEnabled: boolean;
  /** False when macOS no longer gives the app its stored key. */
  keychainOk: boolean;
  keepAwake: boolean;
  tccValid: boolean;
  tcc: { accessibility: boolean; screenRecording: boolean };
}

/**
 * A field that is left out, or is not a boolean, is not sent to the app by the adapter made here.
 */
export interface MacPermissions {
  viewEnabled?: boolean;
  controlEnabled?: boolean;
  keepAwake?: boolean;
}

/** What the page can do with this Mac, whatever version of the app it stands in. */
export interface MacBridgeAdapter {
  getState?: () => Promise<unknown>;
  /** Only there when the app can keep a credential. */
  enroll?: (answer: unknown) => Promise<unknown>;
  setPermissions: (permissions: MacPermissions) => Promise<unknown>;
  killSwitch: () => Promise<unknown>;
  resume: () => Promise<unknown>;
  checkTcc: () => Promise<unknown>;
  onStatusChange?: (listener: () => void) => unknown;
}

/**
 * Only getStatus is required, and its presence is what marks an object as this kind of bridge. The
 * other methods may be absent, so callers have to test for them.
 */
interface MacBridge {
  getStatus: () => unknown;
  saveCredential?: (credential: object) => unknown;
  setPermissions?: (permissions: object) => unknown;
  setKeepAwake?: (isOn: boolean) => unknown;
  pause?: (reason: string) => unknown;
  resume?: () => unknown;
  checkTcc?: () => unknown;
  onStatusChange?: (listener: () => void) => unknown;
}

/**
 * Passes label and tcc on unchecked, because normalizeMacBridgeState handles them. viewOnly wins
 * over controlEnabled: { controlEnabled: true, viewOnly: true } reads as no control.
 */
export function readMacBridgeState(answer: unknown): RawRecord {
  const status = asRecord(answer);
  return {
    enrolled: readDeviceId(status.deviceId) !== null,
    deviceId: nonEmptyText(status.deviceId),
    label: status.label,
    connected: asTrue(status.connected),
    paused: asTrue(status.paused),
    viewEnabled: asTrue(status.viewEnabled),
    controlEnabled: asTrue(status.controlEnabled) && !asTrue(status.viewOnly),
    keychainOk: !asTrue(status.relinkRequired),
    keepAwake: status.keepAwake !== false,
    tccValid: asTrue(status.tccValid),
    tcc: status.tcc,
  };
}

/**
 * Does not rely on the enrolled flag alone: with an id that readDeviceId refuses, the Mac counts
 * as not enrolled. The tcc flags are forced to false until tccValid is true, and a blank label
 * becomes null.
 */
export function normalizeMacBridgeState(value: unknown): MacBridgeState {
  const raw = asRecord(value);
  const tcc = asRecord(raw.tcc);
  const deviceId = readDeviceId(raw.deviceId);
  const tccValid = asTrue(raw.tccValid);
  return {
    enrolled: asTrue(raw.enrolled) && deviceId !== null,
    deviceId,
    label: cutText(asSentText(raw.label).trim(), 80) || null,
    connected: asTrue(raw.connected),
    paused: asTrue(raw.paused),
    viewEnabled: asTrue(raw.viewEnabled),
    controlEnabled: asTrue(raw.controlEnabled),
    keychainOk: raw.keychainOk !== false,
    keepAwake: raw.keepAwake !== false,
    tccValid,
    tcc: {
      accessibility: tccValid && asTrue(tcc.accessibility),
      screenRecording: tccValid && asTrue(tcc.screenRecording),
    },
  };
}

/** What the app needs to connect this Mac, out of the engine's answer. */
function readCredential(value: unknown) {
  const answer = asRecord(value);
  const hostToken = nonEmptyText(answer.hostToken ?? answer.host_token);
  const deviceId = readDeviceId(answer.deviceId ?? answer.device_id);
  const wsUrl = answer.wsUrl ?? answer.ws_url;
  // Throws before saveCredential is reached, so the app is never handed an incomplete credential.
  // Of wsUrl only the type is tested.
  if (!hostToken || !deviceId || typeof wsUrl !== 'string') throw new Error('bad_enroll_answer');
  return { hostToken, deviceId, label: asSentText(answer.label, 'Mac'), wsUrl };
}

/**
 * Optional methods that the bridge lacks resolve to undefined, except killSwitch, which throws.
 * Status listeners are called without arguments, so they have to fetch the new state themselves.
 */
export function adaptMacBridge(bridge: MacBridge): MacBridgeAdapter {
  return {
    getState: async () => readMacBridgeState(await bridge.getStatus()),
    enroll:
      typeof bridge.saveCredential === 'function'
        ? async (answer) => bridge.saveCredential?.(readCredential(answer))
        : undefined,
    async setPermissions({ keepAwake, ...permissions }) {
      const told = Object.entries(permissions).filter(([, isOn]) => typeof isOn === 'boolean');
      if (told.length > 0) await bridge.setPermissions?.(Object.fromEntries(told));
      // keepAwake has its own method on the bridge, so it is split off above. It is sent second,
      // and not at all if the permissions call rejects.
      if (typeof keepAwake === 'boolean') await bridge.setKeepAwake?.(keepAwake);
    },
    async killSwitch() {
      // Whoever presses it must learn that nothing was stopped.
      if (!bridge.pause) throw new Error('cannot_pause');
      await bridge.pause('user_kill_switch');
    },
    resume: async () => bridge.resume?.(),
    checkTcc: async () => bridge.checkTcc?.(),
    onStatusChange:
      bridge.onStatusChange && ((listener) => bridge.onStatusChange?.(() => listener())),
  };
}

/**
 * Weak keys let a bridge that the page no longer holds be collected together with its adapter.
 */
const adapters = new WeakMap<object, MacBridgeAdapter>();

const isMacBridge = (value: unknown): value is MacBridge =>
  isRecord(value) && typeof value.getStatus === 'function';

/** Looked up for each use: the app may put its bridge into the page late. */
export function getBridgeAdapter(): MacBridgeAdapter | null {
  const bridge: unknown = findDesktopBridge('tolvaMacBridge');
  if (isMacBridge(bridge)) {
    const adapter = adapters.get(bridge) ?? adaptMacBridge(bridge);
    adapters.set(bridge, adapter);
    return adapter;
  }
  const { macBridge } = asRecord(findDesktopBridge('tolvaDesktop'));
  return isRecord(macBridge) ? (macBridge as unknown as MacBridgeAdapter) : null;
}

/**
 * Can be true while getBridgeAdapter returns null, for example when tolvaMacBridge is an object
 * without getStatus and tolvaDesktop is absent.
 */
export const isInsideDesktopApp = (): boolean =>
  isRecord(findDesktopBridge('tolvaDesktop')) || isRecord(findDesktopBridge('tolvaMacBridge'));
