import type { WorkSurface } from '../../../engine/computerGuards';
import { deviceStorage, readJson } from '../../../engine/deviceStorage';
import { asRecord } from '../../../engine/records/coerce';
import type { ApprovalMode } from '../../../engine/records/types';

/** The rights of a bot from before it got all of them. */
export interface AdminAccessSnapshot {
  /** The bot has all rights at this moment. */
  active: boolean;
  surface: WorkSurface;
  browser?: boolean;
  approval?: ApprovalMode;
  autoApprove?: boolean;
  /** Null: all of them. */
  mcpServers: string[] | null;
  /** By kind and id of the item. */
  vault: Record<string, { hadAccess: boolean; wasAll: boolean }>;
  /** Threads with an approval mode of their own. */
  threads?: Record<string, ApprovalMode>;
}

const key = 'tolva-460-admin-access';

const readAll = () => asRecord(readJson(deviceStorage, key));

/** Whether a bot has all rights stands nowhere but here. */
export function readAdminSnapshot(botId: string): AdminAccessSnapshot | null {
  const entry = asRecord(readAll()[botId]);
  const isWhole = typeof entry.active === 'boolean' && entry.vault && entry.surface;
  return isWhole ? (entry as unknown as AdminAccessSnapshot) : null;
}

/** Answers whether the device has stored it. Null forgets the bot. */
export function saveAdminSnapshot(botId: string, snapshot: AdminAccessSnapshot | null): boolean {
  const { [botId]: _, ...others } = readAll();
  const all = snapshot ? { ...others, [botId]: snapshot } : others;
  return deviceStorage.write(key, JSON.stringify(all));
}
