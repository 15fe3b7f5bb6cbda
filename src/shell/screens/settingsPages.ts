export interface SettingsPageProps {
  /** The user wants to see everything that can be set. */
  advanced: boolean;
}
