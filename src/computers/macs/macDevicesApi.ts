import { useCallback, useEffect } from 'react';
import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { codedError } from '../../engine/client/fetchEngineJsonOrThrow';
import { onUserSignOut } from '../../engine/pageEvents';
import { asRecord, isRecord, oneOf } from '../../engine/records/coerce';
import { createStore } from '../../engine/store';
import { useStore } from '../../shell/kit/useStore';
import { DEVICE_ID_RE, type MacDevice, parseDeviceId, parseMacList } from './macDevice';

export * from './macDevice';

const COMPUTERS_PATH = '/api/tolva-devices/computers';
const DEVICES_PATH = '/api/cloud-auth/mac-bridge/devices';
const SURFACE_GATE_PATH = '/api/tolva-devices/surface-gate';
const CACHE_MS = 10_000;
const POLL_INTERVAL_MS = 15_000;

export interface ConnectedMacsResult {
  /** The service that has sent the list. */
  source: 'tenant' | 'auth-seam' | 'unavailable';
  computers: MacDevice[];
  error: string | null;
}

/** The device on which the engine allows the bot's tools to run. */
export interface SurfaceGate {
  surface: 'mac' | 'cloud_browser' | null;
  deviceId: string | null;
}

interface DeviceResponse {
  ok: boolean;
  status: number;
  body: unknown;
}

export interface DeviceOutcome {
  ok: boolean;
  error: string | null;
}

/**
 * Sends a request about a Mac and returns the response, whatever its HTTP status. Rejects only on
 * a network error or a timeout.
 */
export async function fetchDeviceJson(path: string, payload?: object): Promise<DeviceResponse> {
  const { ok, status, body } = await fetchEngineJson(path, payload && jsonInit('POST', payload));
  if (status === 0 || status === 408) throw codedError('network');
  return { ok, status, body };
}

/** Whether the status means that this engine does not have the endpoint. */
export const isMissingEndpoint = (status: number): boolean => [404, 405, 501].includes(status);

export function deviceErrorCode(status: number, response: unknown): string {
  const body = asRecord(response);
  const code = 'code' in body ? body.code : body.error;
  return typeof code === 'string' && /^[\w .:-]{1,80}$/.test(code) ? code : `HTTP ${status}`;
}

export async function fetchConnectedMacs(): Promise<ConnectedMacsResult> {
  try {
    for (const [source, path] of [
      ['tenant', COMPUTERS_PATH],
      ['auth-seam', DEVICES_PATH],
    ] as const) {
      const response = await fetchDeviceJson(path);
      if (response.ok) return { source, computers: parseMacList(response.body), error: null };
      if (!isMissingEndpoint(response.status)) {
        return { source, computers: [], error: deviceErrorCode(response.status, response.body) };
      }
    }
    return { source: 'unavailable', computers: [], error: null };
  } catch {
    return { source: 'unavailable', computers: [], error: 'network' };
  }
}

/** All screens share this list and its pending request. */
const shared = createStore<{ list: ConnectedMacsResult | null; storedAt: number }>({
  list: null,
  storedAt: 0,
});
let loading: Promise<ConnectedMacsResult> | null = null;
onUserSignOut(() => {
  loading = null;
  shared.set({ list: null, storedAt: 0 });
});

export async function loadConnectedMacs(force = false): Promise<ConnectedMacsResult> {
  const { list, storedAt } = shared.get();
  if (!force && list && Date.now() - storedAt < CACHE_MS) return list;
  if (loading) return loading;
  const request = fetchConnectedMacs().then((found) => {
    if (loading !== request) return found;
    loading = null;
    shared.set({ list: found, storedAt: Date.now() });
    return found;
  });
  loading = request;
  return request;
}

/** The Macs of the account, polled while the page is visible. */
export function useConnectedMacs(isEnabled = true) {
  const list = useStore(shared, (state) => state.list);
  useEffect(() => {
    if (!isEnabled) return;
    void loadConnectedMacs();
    const timer = setInterval(
      () => document.hidden || void loadConnectedMacs(true),
      POLL_INTERVAL_MS,
    );
    return () => clearInterval(timer);
  }, [isEnabled]);
  return { list, reload: useCallback(() => loadConnectedMacs(true), []) };
}

/** Removes a Mac from the account. */
export async function revokeMacDevice(deviceId: string): Promise<DeviceOutcome> {
  if (!DEVICE_ID_RE.test(deviceId)) return { ok: false, error: 'bad_device_id' };
  try {
    const path = `${DEVICES_PATH}/${encodeURIComponent(deviceId)}/revoke`;
    const response = await fetchDeviceJson(path, { reason: 'user_disconnect' });
    if (response.ok) return { ok: true, error: null };
    return { ok: false, error: deviceErrorCode(response.status, response.body) };
  } catch {
    return { ok: false, error: 'network' };
  }
}

/**
 * Finds the surface gate of a bot in the response. Depending on its version, the engine sends a
 * single gate, a list of all gates, or an object with one gate per bot id.
 */
export function parseSurfaceGate(response: unknown, botId: string): SurfaceGate {
  const body = asRecord(response);
  const { surfaceGates } = body;
  let found: unknown = [body.gate, body.surfaceGate].find(isRecord) ?? body;
  if (Array.isArray(surfaceGates)) {
    found = surfaceGates.find((gate) => {
      const { botId: id, bot_id } = asRecord(gate);
      return (id ?? bot_id) === botId;
    });
  } else if (isRecord(surfaceGates)) {
    found = Object.hasOwn(surfaceGates, botId) ? surfaceGates[botId] : null;
  }
  const gate = asRecord(typeof found === 'string' ? { surface: found } : found);
  return {
    surface: oneOf(gate.surface, ['mac', 'cloud_browser'] as const) ?? null,
    deviceId: parseDeviceId(gate.deviceId ?? gate.device_id),
  };
}

export async function getSurfaceGate(botId: string): Promise<SurfaceGate> {
  const response = await fetchDeviceJson(
    `${SURFACE_GATE_PATH}?botId=${encodeURIComponent(botId)}`,
  ).catch(() => null);
  return parseSurfaceGate(response?.ok ? response.body : null, botId);
}

interface SurfaceGateChoice {
  botId: string;
  /** Any value other than "mac" keeps the bot's tools off the Mac. */
  surface: string;
  deviceId?: string | null;
}

/**
 * Sets whether a bot's tools may run on a Mac. `pending` is true if the engine has to be updated
 * before it supports this.
 */
export async function setSurfaceGate({
  botId,
  surface,
  deviceId,
}: SurfaceGateChoice): Promise<DeviceOutcome & { pending: boolean }> {
  const isMac = surface === 'mac';
  const chosen = isMac ? parseDeviceId(deviceId) : null;
  try {
    const response = await fetchDeviceJson(SURFACE_GATE_PATH, {
      botId,
      surface: isMac ? 'mac' : 'cloud_browser',
      ...(chosen && { deviceId: chosen }),
    });
    if (response.ok) return { ok: true, pending: false, error: null };
    const pending = isMissingEndpoint(response.status);
    const error = pending ? null : deviceErrorCode(response.status, response.body);
    return { ok: false, pending, error };
  } catch {
    return { ok: false, pending: false, error: 'network' };
  }
}
