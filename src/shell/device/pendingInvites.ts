import { useSyncExternalStore } from 'react';
import { deviceStorage, readJson, tabStorage } from '../../engine/deviceStorage';
import { replaceAddress } from './replaceAddress';

/** A short invite code that people can read aloud. */
export const INVITE_CODE_RE = /^TLV-[A-Z0-9]{4}-[A-Z0-9]{2}$/i;

/** An invite that was opened before its recipient had signed in. */
export interface PendingInvite {
  kind: 'bot' | 'room';
  token: string;
  at: number;
}

const storageKeys = {
  bot: 'tolva_pending_invite_v1',
  room: 'tolva_pending_room_v1',
} as const;
const lifetime = 24 * 60 * 60 * 1000;
const clockTolerance = 60 * 1000;

/**
 * Phones may close the tab while the user looks for the sign-in code in the mail. A new tab then
 * finds the invite in the device storage.
 */
const storages = [tabStorage, deviceStorage];

/** Keeps the invite to a room if the browser blocks both storages. */
let roomInMemory: PendingInvite | null = null;
let version = 0;
const subscribers = new Set<() => void>();

export function notifyPendingInvite(): void {
  version += 1;
  for (const notify of [...subscribers]) notify();
}

const isExpired = ({ at }: PendingInvite, now: number) =>
  now - at > lifetime || at - now > clockTolerance;

function readInvite(kind: PendingInvite['kind'], now: number): PendingInvite | null {
  const [record] = storages
    .map((storage) => readJson(storage, storageKeys[kind]) as Partial<PendingInvite> | null)
    .filter((stored) => stored !== null);
  if (typeof record?.token !== 'string' || !record.token) return null;
  return { kind, token: record.token, at: Number.isFinite(record.at) ? Number(record.at) : now };
}

function saveInvite(kind: PendingInvite['kind'], token: string): void {
  const record = JSON.stringify({ token, at: Date.now() });
  for (const storage of storages) storage.write(storageKeys[kind], record);
}

function removeInvite(kind: PendingInvite['kind']): void {
  for (const storage of storages) storage.remove(storageKeys[kind]);
}

export function rememberInviteToken(token: string): void {
  saveInvite('bot', token);
}

/** Saves the room invite of the page's address and removes it from the address. */
export function capturePendingRoomLink(page: Window): string | null {
  const token = /^\/g\/([A-Za-z0-9._~-]{4,160})\/?$/.exec(page.location.pathname)?.[1];
  if (!token) return null;
  saveInvite('room', token);
  roomInMemory = { kind: 'room', token, at: Date.now() };
  replaceAddress(page, '/');
  notifyPendingInvite();
  return token;
}

export function getPendingInvite(now = Date.now()): PendingInvite | null {
  for (const kind of ['bot', 'room'] as const) {
    const invite = readInvite(kind, now);
    if (!invite) continue;
    if (!isExpired(invite, now)) return invite;
    removeInvite(kind);
  }
  return roomInMemory && !isExpired(roomInMemory, now) ? roomInMemory : null;
}

/** Removes the invite of one kind, or all invites. */
export function clearPendingInvite(kind?: PendingInvite['kind']): void {
  if (kind !== 'room') removeInvite('bot');
  if (kind !== 'bot') removeInvite('room');
  if (!kind || roomInMemory?.kind === kind) roomInMemory = null;
  notifyPendingInvite();
}

export function usePendingInvite(): PendingInvite | null {
  useSyncExternalStore(
    (notify) => {
      subscribers.add(notify);
      // Another tab may have used the invite.
      const refresh = () => notifyPendingInvite();
      window.addEventListener('storage', refresh);
      return () => {
        subscribers.delete(notify);
        window.removeEventListener('storage', refresh);
      };
    },
    () => version,
  );
  // Read at each render, since an invite expires without an event.
  return getPendingInvite();
}
