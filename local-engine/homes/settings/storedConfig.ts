/*
 * Reads the settings that an account keeps as one JSON text in its row, and lays each group over
 * its defaults when it is asked for.
 */
import { asFields } from '../../base/http/input';
import type { Workspace } from '../../context';

export type Group = Record<string, unknown>;
export type Groups = Record<string, unknown>;

/** What holds until somebody changes it. */
export const defaults: Record<string, Group> = {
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

export const readStored = (w: Workspace): Groups => {
  const sql = 'SELECT config FROM accounts WHERE id = ?';
  return JSON.parse(w.db.first<{ config: string }>(sql, w.accountId)?.config ?? '{}');
};

/**
 * Stored fields win one by one: `{ browser: false }` under `features` turns off that one and
 * leaves `threadTabs` true. A name without defaults yields just what is stored.
 */
export const groupOf = (groups: Groups, name: string): Group => {
  const group = groups[name];
  return { ...defaults[name], ...asFields(group) };
};

/** The settings of one group, without its keys. */
export const readGroup = (w: Workspace, name: string): Group => groupOf(readStored(w), name);

/**
 * Needs a real `true`, so an unknown name counts as off.
 */
export const hasFeature = (w: Workspace, name: string): boolean =>
  groupOf(readStored(w), 'features')[name] === true;
