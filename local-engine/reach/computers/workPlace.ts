import type { Workspace } from '../../context';
import { changeBot, findBot } from '../../homes/bots/bots';
import { findThread } from '../../homes/threads/threads';
import { isFree } from '../../people/confirmRights';
import { listSshServers, type SshServer } from './sshServers';

export const workModes = [
  'chat_only',
  'cloud_browser',
  'cloud_computer',
  'personal_bridge',
  'auto',
] as const;

export interface WorkPlace {
  mode: (typeof workModes)[number];
  computerId: string | null;
  accessLevel: 'ask' | 'full_access';
}

const surfaces: Record<WorkPlace['mode'], string | null> = {
  chat_only: 'off',
  cloud_browser: 'browser',
  cloud_computer: 'cloud',
  personal_bridge: 'local',
  auto: null,
};

/** Servers that the user has never trusted are no place to work yet. */
export const listTrustedServers = (w: Workspace): SshServer[] =>
  listSshServers(w).filter(({ hostKey }) => hostKey !== undefined);

/**
 * Where a bot works and whether it asks there; null for one that was never given a place. Pages
 * change a bot's place in several ways, so its settings decide, and the record only names the
 * computer. Whoever named none means the first server.
 */
export function readWorkPlace(w: Workspace, botId: string): WorkPlace | null {
  const { id, settings } = findBot(w, botId);
  const row = w.db.first<{ record: string }>('SELECT record FROM workPlaces WHERE botId = ?', id);
  const kept: WorkPlace | null = row ? JSON.parse(row.record) : null;
  const mode = workModes.find((one) => surfaces[one] === (settings.computer ?? null)) ?? 'auto';
  const accessLevel = isFree(settings.approvalMode) ? 'full_access' : 'ask';
  if (!kept && mode === 'auto' && accessLevel === 'ask') return null;
  const named = kept?.mode === mode ? kept.computerId : null;
  const usual = mode === 'cloud_computer' ? listTrustedServers(w)[0]?.id : null;
  return { mode, computerId: named ?? usual ?? null, accessLevel };
}

export function setWorkPlace(w: Workspace, botId: string, place: WorkPlace): void {
  const { settings } = findBot(w, botId);
  const wasFree = isFree(settings.approvalMode);
  const isToBeFree = place.accessLevel === 'full_access';
  w.db.transaction(() => {
    changeBot(w, botId, {
      computer: surfaces[place.mode],
      ...(wasFree !== isToBeFree && { approvalMode: isToBeFree ? 'full' : 'ask' }),
    });
    w.db.run(
      `INSERT INTO workPlaces (botId, record) VALUES (?, ?)
        ON CONFLICT (botId) DO UPDATE SET record = excluded.record`,
      botId,
      JSON.stringify(place),
    );
  });
}

/** The server on which a bot works in a thread, if it has one there. */
export const findServerOf = (w: Workspace, threadId: string): SshServer | undefined =>
  listTrustedServers(w).find(({ id }) => worksAt(w, threadId, id));

/** Whether what is done in a thread happens on this computer; without an id, on the desktop of the
 * user. A bot that was given no place has a browser of its own and needs neither. */
export function worksAt(w: Workspace, threadId: string, computerId: string | null): boolean {
  const { botId, settings } = findThread(w, threadId);
  const place = settings.surface ?? findBot(w, botId).settings.computer;
  if (computerId === null) return place === 'local' || place === 'vm';
  return place === 'cloud' && readWorkPlace(w, botId)?.computerId === computerId;
}
