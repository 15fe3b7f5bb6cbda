/** Marks texts that a voice agent receives from the engine and not from the user. */
export const AGENT_TAG = '[OpenKovaBot]';
