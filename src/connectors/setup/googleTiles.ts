/** Google apps that one click connects, through MCP servers that the engine provides. */
export const GOOGLE_APP_TILES = [
  {
    id: 'google-gmail',
    name: 'Gmail',
    ru: 'Почта и переписки',
    en: 'Email & threads',
    cat: 'communication',
    tile: '#EA4335',
  },
  {
    id: 'google-calendar',
    name: 'Google Calendar',
    ru: 'События и расписание',
    en: 'Events & schedule',
    cat: 'productivity',
    tile: '#1A73E8',
  },
  {
    id: 'google-drive',
    name: 'Google Drive',
    ru: 'Файлы и папки',
    en: 'Files & folders',
    cat: 'productivity',
    tile: '#1FA463',
  },
  {
    id: 'google-docs',
    name: 'Google Docs',
    ru: 'Документы',
    en: 'Documents',
    cat: 'productivity',
    tile: '#4285F4',
  },
  {
    id: 'google-sheets',
    name: 'Google Sheets',
    ru: 'Таблицы',
    en: 'Spreadsheets',
    cat: 'productivity',
    tile: '#0F9D58',
  },
] as const;

/**
 * The list is declared "as const", so this is a union of its entries with literal ids and colours.
 * A new entry in the list extends the type by itself.
 */
export type GoogleAppTile = (typeof GOOGLE_APP_TILES)[number];

/**
 * Only the argument is lowercased, so ids in the list must stay lower case. "Google-Drive" finds
 * its tile, but the display name "Google Drive" gives undefined.
 */
export const googleTileFor = (id: string): GoogleAppTile | undefined =>
  GOOGLE_APP_TILES.find((tile) => tile.id === id.toLowerCase());
