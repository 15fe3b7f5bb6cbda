/*
 * Hides the differences between the desktop app's bridges behind one MacBridgeAdapter. A lookup
 * first tries the bridge that offers getStatus, which adaptMacBridge translates in both
 * directions: raw status into common fields, and permission changes or an enroll response into the
 * calls that the app knows. If there is none, the adapter that the app itself supplies under
 * tolvaDesktop is used directly. Since that one skips the translation, state from getState should
 * go through normalizeMacBridgeState before it is used.
 */
import { findDesktopBridge } from '../../engine/desktopBridge';
import {
  asRecord,
  asSentText,
  asTrue,
  isRecord,
  nonEmptyText,
  type RawRecord,
} from '../../engine/records/coerce';
import { cutText } from '../../engine/shortenText';
import { parseDeviceId } from './macDevice';

/** The state of this Mac as the desktop app reports it. */
export interface MacBridgeState {
  enrolled: boolean;
  deviceId: string | null;
  label: string | null;
  connected: boolean;
  paused: boolean;
  viewEnabled: boolean;
  controlEnabled: boolean;
  /** False if macOS no longer gives the app its stored key. */
  keychainOk: boolean;
  keepAwake: boolean;
  tccValid: boolean;
  tcc: { accessibility: boolean; screenRecording: boolean };
}

/**
 * The three switches travel together here, but the bridge takes keepAwake through a separate
 * method.
 */
export interface MacPermissions {
  viewEnabled?: boolean;
  controlEnabled?: boolean;
  keepAwake?: boolean;
}

/** The functions of the desktop app, the same for all of its versions. */
export interface MacBridgeAdapter {
  getState?: () => Promise<unknown>;
  /** Missing if the app cannot store a credential. */
  enroll?: (response: unknown) => Promise<unknown>;
  setPermissions: (permissions: MacPermissions) => Promise<unknown>;
  killSwitch: () => Promise<unknown>;
  resume: () => Promise<unknown>;
  checkTcc: () => Promise<unknown>;
  onStatusChange?: (listener: () => void) => unknown;
}

/**
 * The raw interface of the app. Results are typed unknown and may be plain values or promises,
 * which is why the adapter awaits them or returns them from async functions.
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
 * The deviceId may be text that parseDeviceId refuses: for "m/1" enrolled is false, and the id is
 * dropped only in normalizeMacBridgeState. A missing keepAwake counts as on.
 */
export function readMacBridgeState(response: unknown): RawRecord {
  const status = asRecord(response);
  return {
    enrolled: parseDeviceId(status.deviceId) !== null,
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
 * Missing fields have different defaults: keychainOk and keepAwake are true unless they are
 * exactly false, while the flags read through asTrue have to be set. The label is trimmed first
 * and then cut to 80, so outer spaces do not use up its length.
 */
export function normalizeMacBridgeState(value: unknown): MacBridgeState {
  const raw = asRecord(value);
  const tcc = asRecord(raw.tcc);
  const deviceId = parseDeviceId(raw.deviceId);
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

/** Parses the credential for the app from the engine's response. */
function parseCredential(value: unknown) {
  // Both camel case and snake case names are accepted. A null in the first falls through to the
  // second, so { wsUrl: null } without ws_url ends in the error below.
  const response = asRecord(value);
  const hostToken = nonEmptyText(response.hostToken ?? response.host_token);
  const deviceId = parseDeviceId(response.deviceId ?? response.device_id);
  const wsUrl = response.wsUrl ?? response.ws_url;
  if (!hostToken || !deviceId || typeof wsUrl !== 'string') throw new Error('bad_enroll_answer');
  return { hostToken, deviceId, label: asSentText(response.label, 'Mac'), wsUrl };
}

/**
 * enroll and onStatusChange are undefined when the bridge lacks the method behind them, so a
 * caller can test for the feature before using it.
 */
export function adaptMacBridge(bridge: MacBridge): MacBridgeAdapter {
  return {
    getState: async () => readMacBridgeState(await bridge.getStatus()),
    enroll:
      typeof bridge.saveCredential === 'function'
        ? async (response) => bridge.saveCredential?.(parseCredential(response))
        : undefined,
    async setPermissions({ keepAwake, ...permissions }) {
      // Keeps false but drops undefined, as a switch that is turned off has to reach the app. {
      // controlEnabled: false } is sent, while { keepAwake: false } leaves this list empty and
      // skips the call.
      const changed = Object.entries(permissions).filter(([, isOn]) => typeof isOn === 'boolean');
      if (changed.length > 0) await bridge.setPermissions?.(Object.fromEntries(changed));
      if (typeof keepAwake === 'boolean') await bridge.setKeepAwake?.(keepAwake);
    },
    async killSwitch() {
      // Throws, because the user must know if the bridge was not stopped.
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
 * Holds one adapter per bridge object, so callers can compare adapters by identity. If the app
 * replaces its bridge, the new object gets a new adapter.
 */
const adapters = new WeakMap<object, MacBridgeAdapter>();

const isMacBridge = (value: unknown): value is MacBridge =>
  isRecord(value) && typeof value.getStatus === 'function';

/**
 * Looks up the bridge on each call, because the app may add it to the page after the page has
 * loaded.
 */
export function getBridgeAdapter(): MacBridgeAdapter | null {
  const bridge: unknown = findDesktopBridge('tolvaMacBridge');
  if (isMacBridge(bridge)) {
    const adapter = adapters.get(bridge) ?? adaptMacBridge(bridge);
    adapters.set(bridge, adapter);
    return adapter;
  }
  // Reached also when tolvaMacBridge exists but has no getStatus. The object found here is
  // expected to have the adapter's methods already.
  const { macBridge } = asRecord(findDesktopBridge('tolvaDesktop'));
  return isRecord(macBridge) ? (macBridge as unknown as MacBridgeAdapter) : null;
}

/**
 * Tells only that the app has put one of its objects into the page, not that the Mac can be
 * controlled through it.
 */
export const isInsideDesktopApp = (): boolean =>
  isRecord(findDesktopBridge('tolvaDesktop')) || isRecord(findDesktopBridge('tolvaMacBridge'));
