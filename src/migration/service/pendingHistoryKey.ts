/**
 * The storage key for the list of chats that this device still has to upload. Nothing is stored
 * if there are none.
 */
export const PENDING_HISTORY_KEY = 'tolva.migration.kept';
