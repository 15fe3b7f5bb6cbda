import { parseHexColor } from '../../../shell/theme/parseHexColor';

export const ink = '#1d1b22';
export const cheek = '#ff8fa3';
export const beak = '#FFA62B';
export const beakLine = '#c46f00';
export const pinkNose = '#ff7a93';
export const tongue = '#ff6b81';

/** Moves each channel of a colour towards `target` (0 to 255) by `fraction` (0 to 1). */
export const mixColor = (hex: string, target: number, fraction: number): string =>
  `#${parseHexColor(hex)
    .map((channel) => {
      const mixed = Math.floor(channel + (target - channel) * fraction + 0.5);
      return Math.min(255, Math.max(0, mixed)).toString(16).padStart(2, '0');
    })
    .join('')}`;

export const darken = (hex: string, fraction = 0.28) => mixColor(hex, 0, fraction);
export const lighten = (hex: string, fraction = 0.6) => mixColor(hex, 255, fraction);

export function isLightColor(hex: string): boolean {
  const [red, green, blue] = parseHexColor(hex);
  return 0.299 * red + 0.587 * green + 0.114 * blue > 200;
}

/** The colours of a drawn face, all derived from the bot's colour. */
export interface FacePalette {
  base: string;
  dark: string;
  light: string;
  line: string;
  innerEar: string;
  /** The upper colour of the gradient. The lower one is `dark`. */
  top: string;
}

export function facePalette(hex: string): FacePalette {
  const isLight = isLightColor(hex);
  return {
    base: hex,
    dark: darken(hex, isLight ? 0.22 : 0.3),
    light: lighten(hex, isLight ? 0.9 : 0.62),
    line: darken(hex, isLight ? 0.38 : 0.45),
    innerEar: lighten(hex, 0.45),
    top: lighten(hex, 0.22),
  };
}
