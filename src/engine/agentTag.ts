/** Prefix of texts that the engine, not the user, sends to a voice agent. */
export const AGENT_TAG = '[OpenKovaBot]';
