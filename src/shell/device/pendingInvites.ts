import { useSyncExternalStore } from 'react';
import { deviceStorage, readJson, tabStorage } from '../../engine/deviceStorage';
import { replaceAddress } from './replaceAddress';

/** A short code that people can read to each other. */
export const INVITE_CODE_RE = /^TLV-[A-Z0-9]{4}-[A-Z0-9]{2}$/i;

/** An invite that was opened before its reader had signed in. */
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

/** Phones close the tab while its reader looks for the code in the mail; the next one goes on. */
const storages = [tabStorage, deviceStorage];

/** Serves when no storage can be used. */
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

function store(kind: PendingInvite['kind'], token: string): void {
  const record = JSON.stringify({ token, at: Date.now() });
  for (const storage of storages) storage.write(storageKeys[kind], record);
}

function forget(kind: PendingInvite['kind']): void {
  for (const storage of storages) storage.remove(storageKeys[kind]);
}

export function rememberInviteToken(token: string): void {
  store('bot', token);
}

/** Keeps the room that the address invites to, and takes it out of the address. */
export function capturePendingRoomLink(page: Window): string | null {
  const token = /^\/g\/([A-Za-z0-9._~-]{4,160})\/?$/.exec(page.location.pathname)?.[1];
  if (!token) return null;
  store('room', token);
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
    forget(kind);
  }
  return roomInMemory && !isExpired(roomInMemory, now) ? roomInMemory : null;
}

/** Forgets the invite of one kind, or every invite. */
export function clearPendingInvite(kind?: PendingInvite['kind']): void {
  if (kind !== 'room') forget('bot');
  if (kind !== 'bot') forget('room');
  if (!kind || roomInMemory?.kind === kind) roomInMemory = null;
  notifyPendingInvite();
}

export function usePendingInvite(): PendingInvite | null {
  useSyncExternalStore(
    (notify) => {
      subscribers.add(notify);
      // Another tab may have taken it.
      const look = () => notifyPendingInvite();
      window.addEventListener('storage', look);
      return () => {
        subscribers.delete(notify);
        window.removeEventListener('storage', look);
      };
    },
    () => version,
  );
  // Read at each render, since an invite expires without an event.
  return getPendingInvite();
}
