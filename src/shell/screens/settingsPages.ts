export interface SettingsPageProps {
  /** The user wants to see everything that can be set. */
  advanced: boolean;
}

/**
 * Pages that are listed but not there yet. The list itself (`SETTINGS_TABS`) loads with the
 * settings; this is all that the first screen needs of it.
 */
const missingPages: readonly string[] = [];

/** A control that leads to a page of the settings is shown only when there is one. */
export const hasSettingsPage = (tab: string): boolean => !missingPages.includes(tab);
