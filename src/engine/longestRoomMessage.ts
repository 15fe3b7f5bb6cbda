/** So many characters has a message to a room at most. */
export const LONGEST_ROOM_MESSAGE = 50_000;
