import { deviceStorage } from './deviceStorage';

/** Bots that others share with this person: bot id to the record of its sharing. */
export const sharedBotsKey = 'tolva_iux_shared_bots_v1';

export type SharedBots = Readonly<Record<string, unknown>>;

const noBots: SharedBots = Object.freeze({});
let lastText = '{}';
let lastBots = noBots;

/** Gives the same object until the stored text changes. */
export function readSharedBots(): SharedBots {
  const text = deviceStorage.read(sharedBotsKey) ?? '{}';
  if (text === lastText) return lastBots;
  try {
    const stored: unknown = JSON.parse(text);
    const isUsable = typeof stored === 'object' && stored !== null && !Array.isArray(stored);
    lastBots = isUsable ? (stored as SharedBots) : noBots;
    lastText = text;
    return lastBots;
  } catch {
    return noBots;
  }
}

export function hasSharedBot(botId: string): boolean {
  const bots = readSharedBots();
  return Object.hasOwn(bots, botId) && Boolean(bots[botId]);
}
