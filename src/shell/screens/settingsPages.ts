import type { ComponentType } from 'react';

export interface SettingsPageProps {
  /** The user wants to see everything that can be set. */
  advanced: boolean;
}

type Page = () => Promise<ComponentType<SettingsPageProps>>;

/** The pages of the settings by their ids. Like a screen, a page joins by its import. */
export const settingsPages: Record<string, Page | undefined> = {
  general: async () => (await import('../../settings/tabs/GeneralSettings')).GeneralSettings,
  account: async () => (await import('../../settings/tabs/AccountSettings')).AccountSettings,
  appearance: async () =>
    (await import('../../settings/tabs/AppearanceSettings')).AppearanceSettings,
  features: async () => (await import('../../settings/tabs/FeaturesSettings')).FeaturesSettings,
  node: async () => (await import('../../settings/tabs/NodeSettings')).NodeSettings,
  computers: async () => (await import('../../computers/page/ComputersSettings')).ComputersSettings,
  vault: async () => (await import('../../settings/vault/VaultSettings')).VaultSettings,
  ai: async () => (await import('../../models/providers/AiModelsSettings')).AiModelsSettings,
  voice: async () => (await import('../../models/providers/AiModelsSettings')).VoiceSettings,
  helpers: async () => (await import('../../models/providers/AiModelsSettings')).HelperSettings,
  groups: async () => (await import('../../models/groups/ModelGroupsSettings')).ModelGroupsSettings,
  servers: async () =>
    (await import('../../models/providers/AiModelsSettings')).ModelServersSettings,
  skills: async () => (await import('../../connectors/SkillsMcpSettings')).SkillsMcpSettings,
  usage: async () => (await import('../../models/usage/SpendLimitsSettings')).SpendLimitsSettings,
  limits: async () => (await import('../../models/usage/ServerLimitsForm')).ServerLimitsForm,
  import: async () => (await import('../../settings/backup/BackupSettings')).BackupSettings,
};

/** A control that leads to a page of the settings is shown only when there is one. */
export const hasSettingsPage = (tab: string): boolean => Boolean(settingsPages[tab]);
