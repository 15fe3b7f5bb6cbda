/*
 * Reads the devices signed in to the workspace, a new pairing code, and the codes that a user
 * should pass on to others. The device list first finds the id of the current session, then hands
 * it to the reader of each entry, which marks the matching device. Devices and codes to pass on
 * are dropped if they lack required fields, whereas a pairing code is returned even from an empty
 * answer.
 */
import { asLabel, asList, asNumber, asRecord, asTrue, collect, nonEmptyText } from './coerce';
import { optionalId, optionalLabel } from './workspaceFields';
import type { CodeToPassOn, Device, PairingCode } from './workspaceTypes';

const newnessFields = ['isNewDevice', 'isNew', 'new', 'requiresTrust'];

function normalizeDevice(value: unknown, currentId: string | null): Device | null {
  const entry = asRecord(value);
  const id = nonEmptyText(entry.id) ?? nonEmptyText(entry.sessionId);
  if (id === null) return null;
  // The first field that is present decides, even if it is false: { isNewDevice: false, isNew:
  // true } is not a new device. The order of newnessFields therefore matters.
  const newness = newnessFields.find((field) => field in entry);
  // The id comparison cannot match by accident when the answer names no current session, because
  // id is never null here. The field isNew is true or undefined, never false.
  const device: Device = {
    id,
    label: asLabel(entry.label, 'Устройство Tolva'),
    scopes: asList(entry.scopes).map(String),
    lastSeenAt: asNumber(entry.lastSeenAt ?? entry.lastActiveAt),
    expiresAt: asNumber(entry.expiresAt),
    current: id === currentId || asTrue(entry.current),
    os: optionalLabel(entry.os),
    platform: optionalLabel(entry.platform),
    browser: optionalLabel(entry.browser) ?? optionalLabel(entry.client),
    ip: optionalId(entry.ip) ?? optionalId(entry.ipAddress),
    city: optionalLabel(entry.city) ?? optionalLabel(entry.location),
    isNew: (newness !== undefined && asTrue(entry[newness])) || undefined,
    pairingCode:
      optionalId(entry.confirmationCode) ?? optionalId(entry.pairingCode) ?? optionalId(entry.code),
  };
  // Keeps three cases apart: no key if the engine does not report trust, null if it sends null,
  // and otherwise a time.
  if ('trustedAt' in entry) {
    device.trustedAt = entry.trustedAt === null ? null : asNumber(entry.trustedAt);
  }
  return device;
}

export function normalizeDevices(response: unknown): Device[] {
  const body = asRecord(response);
  const currentId = nonEmptyText(body.current);
  // The last fallback is the response itself, for an engine that sends a bare list.
  return collect(body.sessions ?? body.devices ?? response, (entry) =>
    normalizeDevice(entry, currentId),
  );
}

export function normalizePairingCode(response: unknown): PairingCode {
  const body = asRecord(response);
  // A missing id or code becomes an empty text, so the caller has to check them before showing the
  // code.
  return {
    id: nonEmptyText(body.id) ?? '',
    code: nonEmptyText(body.code) ?? '',
    expiresAt: asNumber(body.expiresAt),
    url: nonEmptyText(body.url),
    inviteUrl: nonEmptyText(body.inviteUrl),
    tolvaConnectUrl: nonEmptyText(body.tolvaConnectUrl),
  };
}

export const normalizeCodesToPassOn = (response: unknown): CodeToPassOn[] =>
  collect(asRecord(response).codes, (value) => {
    const entry = asRecord(value);
    // All three values are required. An entry that lacks one is left out.
    const [id, email, code] = [entry.id, entry.email, entry.code].map(nonEmptyText);
    return id && email && code ? { id, email, code } : null;
  });
