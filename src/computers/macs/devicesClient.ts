/*
 * Asks the engine for the account's Macs, revokes them, and reads or sets the surface that a bot's
 * tools may use. Requests go through `fetchDeviceJson`, which throws when no answer arrives; its
 * callers here turn that into a `network` error or an empty gate. The Mac list lives in one
 * module-level store, which `loadConnectedMacs` fills and `useConnectedMacs` reads and polls.
 * Signing out empties the store and detaches a request that is still running.
 */
import { useCallback, useEffect } from 'react';
import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { codedError } from '../../engine/client/fetchEngineJsonOrThrow';
import { onUserSignOut } from '../../engine/pageEvents';
import { asRecord, isRecord, oneOf } from '../../engine/records/coerce';
import { createStore } from '../../engine/store';
import { useStore } from '../../shell/kit/useStore';
import { DEVICE_ID_RE, type MacDevice, parseMacList, readDeviceId } from './macDevice';

export * from './macDevice';

const LIST = '/api/tolva-devices/computers';
const SIGN_IN_DEVICES = '/api/cloud-auth/mac-bridge/devices';
const GATE = '/api/tolva-devices/surface-gate';
const FRESH_FOR = 10_000;
const LIST_EVERY = 15_000;

export interface ConnectedMacsResult {
  /** Which service knows the Macs. */
  source: 'tenant' | 'auth-seam' | 'unavailable';
  computers: MacDevice[];
  error: string | null;
}

/** Where the engine lets a bot's tools work. */
export interface SurfaceGate {
  surface: 'mac' | 'cloud_browser' | null;
  deviceId: string | null;
}

interface DeviceAnswer {
  ok: boolean;
  status: number;
  body: unknown;
}

export interface DeviceOutcome {
  ok: boolean;
  error: string | null;
}

/** Rejects only when no answer arrives. */
export async function fetchDeviceJson(path: string, payload?: object): Promise<DeviceAnswer> {
  const { ok, status, body } = await fetchEngineJson(path, payload && jsonInit('POST', payload));
  // Status 0 and 408 are thrown as `network`, so callers handle them in their `catch` and never
  // take them for a refusal by the engine.
  if (status === 0 || status === 408) throw codedError('network');
  return { ok, status, body };
}

/** This engine does not know the call at all. */
export const isMissingEndpoint = (status: number): boolean => [404, 405, 501].includes(status);

export function deviceErrorCode(status: number, answer: unknown): string {
  const body = asRecord(answer);
  // A `code` field wins over `error` even if it is no string: `{ code: 42, error: 'busy' }` with
  // status 409 gives `HTTP 409`. Text that is longer than 80 characters or has other symbols also
  // falls back to the status.
  const code = 'code' in body ? body.code : body.error;
  return typeof code === 'string' && /^[\w .:-]{1,80}$/.test(code) ? code : `HTTP ${status}`;
}

export async function fetchConnectedMacs(): Promise<ConnectedMacsResult> {
  try {
    for (const [source, path] of [
      ['tenant', LIST],
      ['auth-seam', SIGN_IN_DEVICES],
    ] as const) {
      const answer = await fetchDeviceJson(path);
      if (answer.ok) return { source, computers: parseMacList(answer.body), error: null };
      // Only a missing endpoint leads on to the next service. Any other failure ends the search
      // and is reported with the service that gave it.
      if (!isMissingEndpoint(answer.status)) {
        return { source, computers: [], error: deviceErrorCode(answer.status, answer.body) };
      }
    }
    // Neither service knows the call, which is not reported as an error.
    return { source: 'unavailable', computers: [], error: null };
  } catch {
    return { source: 'unavailable', computers: [], error: 'network' };
  }
}

/** All screens share one list, and one request for it. */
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
  // A stored failure counts as fresh too, so without `force` the next request waits until 10
  // seconds have passed.
  if (!force && list && Date.now() - storedAt < FRESH_FOR) return list;
  // Even a forced load joins the request that is already running.
  if (loading) return loading;
  const own = fetchConnectedMacs().then((found) => {
    // After a sign-out, `loading` no longer points to this request. Its caller still gets the
    // answer, but the store does not, so the old account's Macs cannot reappear.
    if (loading !== own) return found;
    loading = null;
    shared.set({ list: found, storedAt: Date.now() });
    return found;
  });
  loading = own;
  return own;
}

/** The Macs of the account, kept current while the page is looked at. */
export function useConnectedMacs(isEnabled = true) {
  const list = useStore(shared, (state) => state.list);
  useEffect(() => {
    if (!isEnabled) return;
    void loadConnectedMacs();
    // The poll forces a request each time, but skips its turn while the page is hidden.
    const timer = setInterval(() => document.hidden || void loadConnectedMacs(true), LIST_EVERY);
    return () => clearInterval(timer);
  }, [isEnabled]);
  return { list, reload: useCallback(() => loadConnectedMacs(true), []) };
}

/** Takes a Mac off the account. */
export async function revokeMacDevice(deviceId: string): Promise<DeviceOutcome> {
  if (!DEVICE_ID_RE.test(deviceId)) return { ok: false, error: 'bad_device_id' };
  try {
    const path = `${SIGN_IN_DEVICES}/${encodeURIComponent(deviceId)}/revoke`;
    const answer = await fetchDeviceJson(path, { reason: 'user_disconnect' });
    // The shared list is not touched here, so the Mac stays in it until the next load.
    if (answer.ok) return { ok: true, error: null };
    return { ok: false, error: deviceErrorCode(answer.status, answer.body) };
  } catch {
    return { ok: false, error: 'network' };
  }
}

/** Engines send one gate, or those of all bots as a list or by their id. */
export function parseSurfaceGate(answer: unknown, botId: string): SurfaceGate {
  const body = asRecord(answer);
  const { surfaceGates } = body;
  // A single gate may sit under `gate` or `surfaceGate`, or be the body itself. `surfaceGates`, if
  // it is a list or a record, replaces this choice below, even when it has no entry for the bot.
  let found: unknown = [body.gate, body.surfaceGate].find(isRecord) ?? body;
  if (Array.isArray(surfaceGates)) {
    found = surfaceGates.find((gate) => {
      const { botId: id, bot_id } = asRecord(gate);
      return (id ?? bot_id) === botId;
    });
  } else if (isRecord(surfaceGates)) {
    // `hasOwn` keeps a bot id such as `constructor` from matching an inherited property.
    found = Object.hasOwn(surfaceGates, botId) ? surfaceGates[botId] : null;
  }
  // An entry may be just the surface name: `'mac'` is read as `{ surface: 'mac' }`, without a
  // device.
  const gate = asRecord(typeof found === 'string' ? { surface: found } : found);
  return {
    surface: oneOf(gate.surface, ['mac', 'cloud_browser'] as const) ?? null,
    deviceId: readDeviceId(gate.deviceId ?? gate.device_id),
  };
}

export async function getSurfaceGate(botId: string): Promise<SurfaceGate> {
  const answer = await fetchDeviceJson(`${GATE}?botId=${encodeURIComponent(botId)}`).catch(
    () => null,
  );
  // A failed request gives the same empty gate as an answer that names no surface.
  return parseSurfaceGate(answer?.ok ? answer.body : null, botId);
}

interface GateChoice {
  botId: string;
  /** Every place but the Mac keeps the bot's tools away from it. */
  surface: string;
  deviceId?: string | null;
}

/** `pending` says that this engine will know the gate only after an update. */
export async function setSurfaceGate({
  botId,
  surface,
  deviceId,
}: GateChoice): Promise<DeviceOutcome & { pending: boolean }> {
  const isMac = surface === 'mac';
  // A device id matters only for the Mac. If it is missing or unreadable, the request leaves the
  // field out.
  const chosen = isMac ? readDeviceId(deviceId) : null;
  try {
    const answer = await fetchDeviceJson(GATE, {
      botId,
      surface: isMac ? 'mac' : 'cloud_browser',
      ...(chosen && { deviceId: chosen }),
    });
    if (answer.ok) return { ok: true, pending: false, error: null };
    const pending = isMissingEndpoint(answer.status);
    const error = pending ? null : deviceErrorCode(answer.status, answer.body);
    return { ok: false, pending, error };
  } catch {
    return { ok: false, pending: false, error: 'network' };
  }
}
