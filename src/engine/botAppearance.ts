import { isRecord } from './records/coerce';
import { storedValue } from './storedValue';

/**
 * The colours of bot avatars, which look like an eye. Each colour has a simpler name that the
 * engine stores.
 */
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
 * The look of a bot's avatar. The engine stores only its colour name, so this device stores the
 * complete look.
 */
export interface BotAppearance {
  /** A key of `botColors`. */
  family: string;
  /** The variant of the avatar, from 0 (the default) to 23. */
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
