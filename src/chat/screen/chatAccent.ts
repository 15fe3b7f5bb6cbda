/*
 * Derives the chat's accent from the bot: first a colour family is chosen, then its medium tone
 * becomes a set of CSS variables. The hook joins both steps and returns a style only if the user's
 * preference is the bot's own colour.
 */
import { type CSSProperties, useMemo } from 'react';
import { botColorToFamily, eyeFamilies, isEyeFamilyId } from '../../bots/eye/model/eyeFamilies';
import { botAppearances, getBotAppearance } from '../../engine/botAppearance';
import type { Bot } from '../../engine/records/types';
import { useStore } from '../../shell/kit/useStore';
import { useGeneralPref } from '../../shell/stores/generalPrefs';
import { parseHexColor } from '../../shell/theme/parseHexColor';

type AccentBot = Pick<Bot, 'id' | 'color'>;

/** Readable on the medium tone of all colour families. */
const TEXT_COLOR = '#17130C';

/** Returns the CSS variables of the chat's accent colour. */
export function chatAccentVars(family: string): Record<`--chat-accent${string}`, string> {
  // An unknown family name gets the gold tones instead of failing the lookup.
  const { mid } = eyeFamilies[isEyeFamilyId(family) ? family : 'gold'];
  const channels = parseHexColor(mid).join(', ');
  return {
    '--chat-accent': mid,
    '--chat-accent-soft': `rgba(${channels}, 0.16)`,
    '--chat-accent-line': `rgba(${channels}, 0.62)`,
    '--chat-accent-ink': TEXT_COLOR,
  };
}

export function chatAccentFamily(bot: AccentBot | null, fallback?: string): string {
  if (!bot) return 'gold';
  // A saved look wins over the bot's own colour, and the fallback counts only when both give
  // nothing.
  return getBotAppearance(bot.id)?.family ?? botColorToFamily(bot.color) ?? fallback ?? 'gold';
}

export function useChatAccent(bot: AccentBot | null, fallback?: string) {
  const preference = useGeneralPref('accent');
  // The selector ignores the store's value; the subscription is there to compute the family again
  // when a saved look changes.
  const family = useStore(botAppearances, () => chatAccentFamily(bot, fallback));
  const style = useMemo(
    () => (preference === 'bot' ? (chatAccentVars(family) as CSSProperties) : undefined),
    [preference, family],
  );
  return { preference, family, style };
}
