/** The pages of the settings by their ids. Like a screen, a page joins by its import. */
const pages: Record<string, (() => Promise<unknown>) | null> = {
  general: () => import('../../settings/appearance/QuickSettings'),
  devices: null,
  import: null,
  ai: null,
  usage: null,
};

/** A control that leads to a page of the settings is shown only when there is one. */
export const hasSettingsPage = (tab: string): boolean => Boolean(pages[tab]);
