import { asRecord } from '../../engine/records/coerce';
import { cutText } from '../../engine/shortenText';
import type { MacBridgeAdapter } from './macBridgeAdapter';
import { parseDeviceId } from './macDevice';
import { deviceErrorCode, fetchDeviceJson, revokeMacDevice } from './macDevicesApi';
import { initialMacPermissions } from './macStates';

export interface EnrollResult {
  ok: boolean;
  error: string | null;
  deviceId: string | null;
  /**
   * What failed after the Mac was linked: saving its permissions ("save"), or also stopping the
   * bridge because of that ("stop"). Null if the permissions were saved.
   */
  unsaved: 'save' | 'stop' | null;
}

interface EnrollOptions {
  label: string;
  appVersion?: string;
  viewOnly?: boolean;
}

/**
 * Stops the bridge if the view-only permission cannot be saved, because bots could control the
 * Mac otherwise.
 */
async function setInitialPermissions(
  adapter: MacBridgeAdapter,
  viewOnly: boolean,
): Promise<EnrollResult['unsaved']> {
  try {
    await adapter.setPermissions(initialMacPermissions(viewOnly));
    return null;
  } catch {
    if (!viewOnly) return 'save';
  }
  try {
    await adapter.killSwitch();
    return 'save';
  } catch {
    return 'stop';
  }
}

/** Requests a credential for this Mac from the engine and passes it to the desktop app. */
export async function enrollThisMac(
  adapter: MacBridgeAdapter | null,
  { label, appVersion, viewOnly = false }: EnrollOptions,
  send = fetchDeviceJson,
): Promise<EnrollResult> {
  const fail = (error: string) => ({ ok: false, error, deviceId: null, unsaved: null });
  if (!adapter?.enroll) return fail('no_desktop_bridge');
  const response = await send('/api/cloud-auth/mac-bridge/enroll', {
    label: cutText(label, 80),
    platform: 'darwin',
    appVersion: appVersion ?? null,
  }).catch(() => null);
  if (!response) return fail('network');
  if (response.status < 200 || response.status > 299) {
    return fail(deviceErrorCode(response.status, response.body));
  }
  const { deviceId: sent, device_id } = asRecord(response.body);
  const deviceId = parseDeviceId(sent ?? device_id);
  try {
    await adapter.enroll(response.body);
  } catch {
    // The app has no credential, so the Mac is removed from the account again.
    if (deviceId) await revokeMacDevice(deviceId);
    return fail('desktop_enroll_failed');
  }
  return {
    ok: true,
    error: null,
    deviceId,
    unsaved: await setInitialPermissions(adapter, viewOnly),
  };
}
