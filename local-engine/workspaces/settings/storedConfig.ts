import { readRecord } from '../../base/database/readRecord';
import { asFields } from '../../base/http/input';
import type { Workspace, WorkspaceData } from '../../context';

export type ConfigGroup = Record<string, unknown>;
export type StoredConfig = Record<string, unknown>;

export const configDefaults: Record<string, ConfigGroup> = {
  features: {
    browser: true,
    skillBurger: true,
    skillsLibrary: true,
    suggestedReplies: true,
    threadTabs: true,
  },
  live: { provider: 'openai', ready: false },
  tts: { provider: 'system' },
  privacy: { offTheGrid: true, usageData: false, dailyCheckin: false },
};

export const readStoredConfig = (w: WorkspaceData): StoredConfig => {
  const sql = 'SELECT config FROM accounts WHERE id = ?';
  return readRecord(w.db.first<{ config: string }>(sql, w.accountId)?.config ?? '{}');
};

export const getConfigGroup = (groups: StoredConfig, name: string): ConfigGroup => {
  const group = groups[name];
  return { ...configDefaults[name], ...asFields(group) };
};

/** API keys are not included: the vault holds them. */
export const readConfigGroup = (w: WorkspaceData, name: string): ConfigGroup =>
  getConfigGroup(readStoredConfig(w), name);

export const hasFeature = (w: Workspace, name: string): boolean =>
  getConfigGroup(readStoredConfig(w), 'features')[name] === true;
