/*
 * Reads the configuration that an account stores as JSON and fills its gaps from the defaults.
 * Defaults are added on reading, group by group, so the stored record needs to hold only what
 * differs. `checkConfig` examines incoming values, while the readers take stored ones as they are.
 */
import { readRecord } from '../../base/database/readRecord';
import { asFields, type Input } from '../../base/http/input';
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

/** In minutes. Null keeps the browser of a bot open. */
export const isIdleTimeout = (value: unknown): boolean =>
  value === null || (typeof value === 'number' && value >= 0 && value <= 60);

/** Groups whose fields are all true or false. */
const booleanGroups = ['features', 'privacy'];

/** Checks the groups of a configuration whose values have a fixed form. */
export function checkConfig(config: Input): void {
  for (const name of booleanGroups) {
    // A group that was not sent is skipped, so a partial configuration passes.
    const group = config.has(name) ? config.record(name) : undefined;
    // The result of `flag` is not needed here: the call is made for its check of the value.
    for (const field of Object.keys(group?.fields ?? {})) group?.flag(field);
  }
  const browser = config.optionalRecord('browserEngine');
  // `has` separates a missing timeout from null, which is a valid value. 0 and 60 pass, 61 does
  // not.
  if (browser?.has('idleTimeoutMinutes') && !isIdleTimeout(browser.fields.idleTimeoutMinutes)) {
    browser.correct('idleTimeoutMinutes', 'must be minutes up to 60, or null for never', undefined);
  }
}

export const readStoredConfig = (w: WorkspaceData): StoredConfig => {
  const sql = 'SELECT config FROM accounts WHERE id = ?';
  // An account without a row is read as an empty configuration.
  return readRecord(w.db.first<{ config: string }>(sql, w.accountId)?.config ?? '{}');
};

export const getConfigGroup = (groups: StoredConfig, name: string): ConfigGroup => {
  const group = groups[name];
  // Stored fields win one by one: with `{ browser: false }` stored under `features`, `threadTabs`
  // is still true. A name without defaults yields just the stored fields.
  return { ...configDefaults[name], ...asFields(group) };
};

/** API keys are not included: the vault holds them. */
export const readConfigGroup = (w: WorkspaceData, name: string): ConfigGroup =>
  getConfigGroup(readStoredConfig(w), name);

/**
 * Only a real `true` counts, so a feature that is neither stored nor among the defaults is off.
 */
export const hasFeature = (w: Workspace, name: string): boolean =>
  getConfigGroup(readStoredConfig(w), 'features')[name] === true;
