/*
 * Checks how the accent follows the stored preference and the bot's saved look, and whether text
 * stays readable on it. The first test renders the hook, changes both stores and reads the result
 * again. The second computes a contrast ratio for each eye family from the variables that
 * chatAccentVars returns.
 */
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { eyeFamilyOrder } from '../../bots/eye/model/eyeFamilies';
import { saveBotAppearance } from '../../engine/saveBotAppearance';
import { setGeneralPref } from '../../shell/stores/generalPrefs';
import { type Color, parseHexColor } from '../../shell/theme/parseHexColor';
import { chatAccentFamily, chatAccentVars, useChatAccent } from './chatAccent';

beforeEach(() => window.localStorage.clear());
afterEach(cleanup);

it('uses the colour of the bot as the accent if the user chose that', () => {
  const bot = { id: 'scout', color: 'teal' };
  const { result } = renderHook(() => useChatAccent(bot));
  expect(result.current).toEqual({ preference: 'gold', family: 'emerald', style: undefined });
  // Inside act, React has applied both store changes before the result is read.
  act(() => {
    setGeneralPref('accent', 'bot');
    saveBotAppearance('scout', { family: 'ember', variant: 3 });
  });
  // The hex pairs C2, 7E and 4C are 194, 126 and 76 in the rgba values.
  expect(result.current.style).toEqual({
    '--chat-accent': '#C27E4C',
    '--chat-accent-soft': 'rgba(194, 126, 76, 0.16)',
    '--chat-accent-line': 'rgba(194, 126, 76, 0.62)',
    '--chat-accent-ink': '#17130C',
  });
  // Without a saved look or a colour the fallback counts, but without a bot it is ignored.
  expect(chatAccentFamily({ id: 'other' }, 'violet')).toBe('violet');
  expect(chatAccentFamily(null, 'violet')).toBe('gold');
});

/** The relative luminance as defined in WCAG 2. */
function luminance(hex: string): number {
  const [red, green, blue] = parseHexColor(hex).map((channel) => {
    const share = channel / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as Color;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

it.each(eyeFamilyOrder)('has enough text contrast on the accent colour %s', (family) => {
  const { '--chat-accent': ground = '', '--chat-accent-ink': ink = '' } = chatAccentVars(family);
  // The ground stands above the line, so it must be the lighter of the two colours.
  expect((luminance(ground) + 0.05) / (luminance(ink) + 0.05)).toBeGreaterThan(4.5);
});
