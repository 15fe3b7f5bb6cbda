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
  /** The keys are those of `vaultItemKey`. */
  vault: Record<string, { hadAccess: boolean; wasAll: boolean }>;
  /** The threads with an approval mode of their own. */
  threads?: Record<string, ApprovalMode>;
}

const key = 'tolva-460-admin-access';

const readSnapshots = () => asRecord(readJson(deviceStorage, key));

/** Full access is recorded only in this snapshot, not in the engine. */
export function readAdminSnapshot(botId: string): AdminAccessSnapshot | null {
  const entry = asRecord(readSnapshots()[botId]);
  const isComplete = typeof entry.active === 'boolean' && entry.vault && entry.surface;
  return isComplete ? (entry as unknown as AdminAccessSnapshot) : null;
}

/** Returns false if the device could not store the snapshot. Null removes it. */
export function saveAdminSnapshot(botId: string, snapshot: AdminAccessSnapshot | null): boolean {
  const { [botId]: _, ...others } = readSnapshots();
  const all = snapshot ? { ...others, [botId]: snapshot } : others;
  return deviceStorage.write(key, JSON.stringify(all));
}
