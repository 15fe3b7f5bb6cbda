/**
 * Builds a bot's API path, with the ID encoded as one segment.
 */
export const botPath = (botId: string) => `/api/bots/${encodeURIComponent(botId)}`;
