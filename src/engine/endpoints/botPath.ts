/** Where the engine serves one bot and all that belongs to it. */
export const botPath = (botId: string) => `/api/bots/${encodeURIComponent(botId)}`;
