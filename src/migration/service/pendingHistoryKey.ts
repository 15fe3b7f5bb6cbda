/** Lists the chats that are stored on this device for a later upload. Missing if there are none. */
export const PENDING_HISTORY_KEY = 'tolva.migration.kept';
