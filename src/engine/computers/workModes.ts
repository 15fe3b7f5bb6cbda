/** The kinds of places where a bot can work, as the user can choose them. */
export const workModes = [
  'chat_only',
  'cloud_browser',
  'cloud_computer',
  'personal_bridge',
  'auto',
] as const;
export type WorkMode = (typeof workModes)[number];
