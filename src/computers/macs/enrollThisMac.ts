import { asRecord, cutText } from '../../engine/records/coerce';
import { deviceErrorCode, fetchDeviceJson, revokeMacDevice } from './devicesClient';
import type { MacBridgeAdapter } from './macAdapter';
import { readDeviceId } from './macDevice';
import { initialMacPermissions } from './macWork';

export interface EnrollResult {
  ok: boolean;
  error: string | null;
  deviceId: string | null;
  /** The Mac is linked, but not with the rights that were asked for. Null when all went well. */
  unsaved: 'save' | 'stop' | null;
}

interface MacToEnroll {
  label: string;
  appVersion?: string;
  viewOnly?: boolean;
}

/** A Mac that was linked for viewing alone must not be left open to more. */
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

/** Gets a credential for this Mac from the engine and hands it to the desktop app. */
export async function enrollThisMac(
  adapter: MacBridgeAdapter | null,
  { label, appVersion, viewOnly = false }: MacToEnroll,
  send = fetchDeviceJson,
): Promise<EnrollResult> {
  const fail = (error: string) => ({ ok: false, error, deviceId: null, unsaved: null });
  if (!adapter?.enroll) return fail('no_desktop_bridge');
  const answer = await send('/api/cloud-auth/mac-bridge/enroll', {
    label: cutText(label, 80),
    platform: 'darwin',
    appVersion: appVersion ?? null,
  }).catch(() => null);
  if (!answer) return fail('network');
  if (answer.status < 200 || answer.status > 299) {
    return fail(deviceErrorCode(answer.status, answer.body));
  }
  const { deviceId: sent, device_id } = asRecord(answer.body);
  const deviceId = readDeviceId(sent ?? device_id);
  try {
    await adapter.enroll(answer.body);
  } catch {
    // The account has this Mac already, but no app can ever connect it.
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
