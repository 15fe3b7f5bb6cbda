import { isRecord } from './records/coerce';
import { storedValue } from './storedValue';

/** The eye families, each with the colour name that the engine stores for it. */
export const botColors = new Map([
  ['gold', 'yellow'],
  ['champagne', 'chrome'],
  ['platinum', 'chrome'],
  ['ice', 'cyan'],
  ['violet', 'purple'],
  ['emerald', 'green'],
  ['ember', 'orange'],
  ['rose', 'pink'],
]);

/**
 * Appearance of a bot's eye. The engine stores only the colour name, the device stores the whole
 * appearance.
 */
export interface BotAppearance {
  /** A key of `botColors`. */
  family: string;
  /** 0 to 23; 0 is the bot's default eye. */
  variant: number;
}

const variantCount = 24;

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

/** Appearances that the user chose on this device, by bot id. */
export const botAppearances = storedValue<ReadonlyMap<string, BotAppearance>>({
  key: 'tolva-2a-bot-appearances-v1',
  initial: new Map(),
  read(text) {
    const stored: unknown = JSON.parse(text);
    if (!isRecord(stored)) return;
    const entries = Object.entries(stored).filter(
      (entry): entry is [string, BotAppearance] => entry[0] !== '' && isBotAppearance(entry[1]),
    );
    return new Map(entries);
  },
  write: (appearances) => JSON.stringify(Object.fromEntries(appearances)),
  event: 'tolva:bot-appearance',
});

export const getBotAppearance = (botId: string): BotAppearance | null =>
  botAppearances.get().get(botId) ?? null;
