/** The limit for a single value, and also for all stored values of one app. */
export const MAX_APP_STATE_BYTES = 262_144;
