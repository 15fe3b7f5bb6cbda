/** Lists the chats that wait on this device; missing where none do. */
export const KEPT_HISTORY_KEY = 'tolva.migration.kept';
