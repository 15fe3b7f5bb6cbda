import { deviceStorage, readJson } from './deviceStorage';

/** The eight eye families and the colour word that the engine stores for each. */
const botColors = new Map([
  ['gold', 'yellow'],
  ['champagne', 'chrome'],
  ['platinum', 'chrome'],
  ['ice', 'cyan'],
  ['violet', 'purple'],
  ['emerald', 'green'],
  ['ember', 'orange'],
  ['rose', 'pink'],
]);

/** The look of a bot's eye. The engine keeps only a colour word, the device the whole look. */
export interface BotAppearance {
  /** One of the eight families. */
  family: string;
  /** A whole number from 0 to 23; 0 is the bot's own eye. */
  variant: number;
}

const storageKey = 'tolva-2a-bot-appearances-v1';
const variantCount = 24;

export const appearanceToBotColor = (family: string) => botColors.get(family);

function isBotAppearance(value: unknown): value is BotAppearance {
  const { family, variant } = (value ?? {}) as Record<string, unknown>;
  return (
    typeof family === 'string' &&
    botColors.has(family) &&
    Number.isInteger(variant) &&
    (variant as number) >= 0 &&
    (variant as number) < variantCount
  );
}

function readAppearances(): Map<string, BotAppearance> {
  const stored = readJson(deviceStorage, storageKey);
  if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return new Map();
  const entries = Object.entries(stored).filter(
    (entry): entry is [string, BotAppearance] => entry[0] !== '' && isBotAppearance(entry[1]),
  );
  return new Map(entries);
}

/** The look that the user chose for a bot on this device. */
export const getBotAppearance = (botId: string): BotAppearance | null =>
  readAppearances().get(botId) ?? null;

/** Returns whether the device took the look. */
export function saveBotAppearance(botId: string, appearance: BotAppearance): boolean {
  if (botId === '') return false;
  const appearances = readAppearances().set(botId, appearance);
  const text = JSON.stringify(Object.fromEntries(appearances));
  if (!deviceStorage.write(storageKey, text)) return false;
  window.dispatchEvent(new CustomEvent('tolva:bot-appearance', { detail: { botId } }));
  return true;
}
