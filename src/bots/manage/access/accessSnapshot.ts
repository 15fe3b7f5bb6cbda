import type { WorkSurface } from '../../../engine/computerGuards';
import { deviceStorage, readJson } from '../../../engine/deviceStorage';
import { asRecord } from '../../../engine/records/coerce';
import type { ApprovalMode } from '../../../engine/records/types';

/** The permissions that a bot had before it got full access. */
export interface AdminAccessSnapshot {
  /** True while the bot has full access. */
  active: boolean;
  surface: WorkSurface;
  browser?: boolean;
  approval?: ApprovalMode;
  autoApprove?: boolean;
  /** Null means all servers. */
  mcpServers: string[] | null;
  /** Which vault items the bot could use. `vaultItemKey` creates the keys. */
  vault: Record<string, { hadAccess: boolean; wasAll: boolean }>;
  /** The approval modes of the threads that have one of their own, by thread id. */
  threads?: Record<string, ApprovalMode>;
}

const key = 'tolva-460-admin-access';

const readSnapshots = () => asRecord(readJson(deviceStorage, key));

/**
 * Returns the snapshot of a bot, or null if there is none. Only the snapshot records whether the
 * bot has full access, because the engine does not store that.
 */
export function readAdminSnapshot(botId: string): AdminAccessSnapshot | null {
  const entry = asRecord(readSnapshots()[botId]);
  const isComplete = typeof entry.active === 'boolean' && entry.vault && entry.surface;
  return isComplete ? (entry as unknown as AdminAccessSnapshot) : null;
}

/**
 * Stores the snapshot of a bot on this device. Null removes the stored snapshot. Returns false if
 * the device could not store it.
 */
export function saveAdminSnapshot(botId: string, snapshot: AdminAccessSnapshot | null): boolean {
  const { [botId]: _, ...others } = readSnapshots();
  const all = snapshot ? { ...others, [botId]: snapshot } : others;
  return deviceStorage.write(key, JSON.stringify(all));
}
