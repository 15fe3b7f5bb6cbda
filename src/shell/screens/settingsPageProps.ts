export interface SettingsPageProps {
  /** Whether the user wants to see all settings. */
  advanced: boolean;
}
