/** So many characters has a message to a room at most. */
export const LONGEST_ROOM_MESSAGE = 50_000;

/** What a room may spend unless somebody says otherwise. */
export const USUAL_ROOM_BUDGET_USD = 50;
