/** Marks for a voice agent what comes from the engine, and not from the user. */
export const AGENT_TAG = '[OpenKovaBot]';
