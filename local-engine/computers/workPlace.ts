import type { Workspace } from '../context';
import { changeBot, findBot } from '../workspace/bots';
import { findThread } from '../workspace/threads';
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

export function readWorkPlace(w: Workspace, botId: string): WorkPlace | null {
  const row = w.db.first<{ record: string }>(
    'SELECT record FROM workPlaces WHERE botId = ?',
    findBot(w, botId).id,
  );
  return row ? JSON.parse(row.record) : null;
}

export function setWorkPlace(w: Workspace, botId: string, place: WorkPlace): void {
  w.db.transaction(() => {
    changeBot(w, botId, { computer: surfaces[place.mode] });
    w.db.run(
      `INSERT INTO workPlaces (botId, record) VALUES (?, ?)
        ON CONFLICT (botId) DO UPDATE SET record = excluded.record`,
      botId,
      JSON.stringify(place),
    );
  });
}

/** The server on which a bot works, if the user has given it one. */
export function findServerOf(
  w: Workspace,
  botId: string,
): { server: SshServer; accessLevel: WorkPlace['accessLevel'] } | null {
  const place = readWorkPlace(w, botId);
  // The place may have been changed elsewhere since.
  if (place?.mode !== 'cloud_computer' || findBot(w, botId).settings.computer !== 'cloud')
    return null;
  const server = listSshServers(w).find(({ id }) => id === place.computerId);
  return server?.hostKey ? { server, accessLevel: place.accessLevel } : null;
}

/** Whether what is done in a thread happens on this computer; without an id, on the desktop of the
 * user. A bot that was given no place has a browser of its own and needs neither. */
export function worksAt(w: Workspace, threadId: string, computerId: string | null): boolean {
  const { botId, settings } = findThread(w, threadId);
  const place = settings.surface ?? findBot(w, botId).settings.computer;
  if (computerId === null) return place === 'local' || place === 'vm';
  return place === 'cloud' && readWorkPlace(w, botId)?.computerId === computerId;
}
