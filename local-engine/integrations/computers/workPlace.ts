import { type WorkMode, workModes } from '../../../src/engine/computers/workModes';
import type { Workspace } from '../../context';
import { isAutonomous } from '../../people/autonomousMode';
import { changeBot, requireBot } from '../../workspaces/bots/bots';
import { requireThread } from '../../workspaces/threads/threads';
import { listSshServers, type SshServer } from './sshServers';

export interface WorkPlace {
  mode: WorkMode;
  computerId: string | null;
  accessLevel: 'ask' | 'full_access';
}

const surfaces: Record<WorkMode, string | null> = {
  chat_only: 'off',
  cloud_browser: 'browser',
  cloud_computer: 'cloud',
  personal_bridge: 'local',
  auto: null,
};

/** Servers without a trusted host key cannot be used yet. */
export const listTrustedServers = (w: Workspace): SshServer[] =>
  listSshServers(w).filter(({ hostKey }) => hostKey !== undefined);

/**
 * Returns where a bot works and whether it asks before acting, or null if nothing was chosen. The
 * kind of place and the approval mode come from the bot's settings, because the client can change
 * them there directly. The saved record only adds the computer. Without one, the first trusted
 * server is used.
 */
export function readWorkPlace(w: Workspace, botId: string): WorkPlace | null {
  const { id, settings } = requireBot(w, botId);
  const row = w.db.first<{ record: string }>('SELECT record FROM workPlaces WHERE botId = ?', id);
  const saved: WorkPlace | null = row ? JSON.parse(row.record) : null;
  const mode = workModes.find((one) => surfaces[one] === (settings.computer ?? null)) ?? 'auto';
  const accessLevel = isAutonomous(settings.approvalMode) ? 'full_access' : 'ask';
  if (!saved && mode === 'auto' && accessLevel === 'ask') return null;
  const chosenId = saved?.mode === mode ? saved.computerId : null;
  const defaultId = mode === 'cloud_computer' ? listTrustedServers(w)[0]?.id : null;
  return { mode, computerId: chosenId ?? defaultId ?? null, accessLevel };
}

export function saveWorkPlace(w: Workspace, botId: string, place: WorkPlace): void {
  const { settings } = requireBot(w, botId);
  const hadFullAccess = isAutonomous(settings.approvalMode);
  const hasFullAccess = place.accessLevel === 'full_access';
  w.db.transaction(() => {
    changeBot(w, botId, {
      computer: surfaces[place.mode],
      ...(hadFullAccess !== hasFullAccess && { approvalMode: hasFullAccess ? 'full' : 'ask' }),
    });
    w.db.run(
      `INSERT INTO workPlaces (botId, record) VALUES (?, ?)
        ON CONFLICT (botId) DO UPDATE SET record = excluded.record`,
      botId,
      JSON.stringify(place),
    );
  });
}

export const findThreadServer = (w: Workspace, threadId: string): SshServer | undefined =>
  listTrustedServers(w).find(({ id }) => isThreadWorkingOn(w, threadId, id));

/**
 * Returns whether a thread works on the computer with this id, or, for `null`, on the user's own
 * desktop. A bot without a chosen workplace only uses its own browser.
 */
export function isThreadWorkingOn(
  w: Workspace,
  threadId: string,
  computerId: string | null,
): boolean {
  const { botId, settings } = requireThread(w, threadId);
  const place = settings.surface ?? requireBot(w, botId).settings.computer;
  if (computerId === null) return place === 'local' || place === 'vm';
  return place === 'cloud' && readWorkPlace(w, botId)?.computerId === computerId;
}
