/*
 * Derives the accent colours of a chat from its bot. A bot resolves to a colour family, the family
 * to its middle colour, and that colour to four CSS variables, including a readable ink. The hook
 * joins these steps with the user's accent preference.
 */
import { type CSSProperties, useMemo } from 'react';
import { botColorToFamily, eyeFamilies, isEyeFamilyId } from '../../../bots/eye/model/families';
import { botAppearances, getBotAppearance } from '../../../engine/botLook';
import type { Bot } from '../../../engine/records/types';
import { useStore } from '../../../shell/kit/useStore';
import { type Color, readColor } from '../../../shell/theme/readColor';
import { useGeneralPref } from './generalPrefs';

type AccentBot = Pick<Bot, 'id' | 'color'>;

const inks = ['#17130C', '#FFFFFF'] as const;

/** The relative luminance of WCAG 2. */
function luminance(hex: string): number {
  const [red, green, blue] = readColor(hex).map((channel) => {
    const share = channel / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as Color;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(one: string, other: string): number {
  // Sorting makes the order of the arguments irrelevant. Black and white give (1 + 0.05) / (0 +
  // 0.05) = 21, and equal colours give 1.
  const [dark = 0, light = 0] = [luminance(one), luminance(other)].sort((a, b) => a - b);
  return (light + 0.05) / (dark + 0.05);
}

/** The four style variables of the chat's accent. */
export function chatAccentVars(family: string): Record<`--chat-accent${string}`, string> {
  // An unknown family id falls back to gold instead of failing the lookup.
  const { mid } = eyeFamilies[isEyeFamilyId(family) ? family : 'gold'];
  const channels = readColor(mid).join(', ');
  return {
    '--chat-accent': mid,
    '--chat-accent-soft': `rgba(${channels}, 0.16)`,
    '--chat-accent-line': `rgba(${channels}, 0.62)`,
    '--chat-accent-ink': contrast(mid, inks[0]) >= contrast(mid, inks[1]) ? inks[0] : inks[1],
  };
}

export function chatAccentFamily(bot: AccentBot | null, fallback?: string): string {
  if (!bot) return 'gold';
  // The bot's saved appearance wins over its colour, and the caller's fallback counts only when
  // both yield nothing.
  return getBotAppearance(bot.id)?.family ?? botColorToFamily(bot.color) ?? fallback ?? 'gold';
}

export function useChatAccent(bot: AccentBot | null, fallback?: string) {
  const preference = useGeneralPref('accent');
  const family = useStore(botAppearances, () => chatAccentFamily(bot, fallback));
  // With the gold preference there is no style, so no variables are set here.
  const style = useMemo(
    () => (preference === 'bot' ? (chatAccentVars(family) as CSSProperties) : undefined),
    [preference, family],
  );
  return { preference, family, style };
}
