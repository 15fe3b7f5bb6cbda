/** In characters. */
export const MAX_ROOM_MESSAGE_LENGTH = 50_000;

/**
 * In US dollars, unlike the limit above, which counts characters.
 */
export const DEFAULT_ROOM_BUDGET_USD = 50;
