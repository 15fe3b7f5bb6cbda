/*
 * Recolours a photo pixel by pixel. The style selects a filter, which gets a pixel's colour and
 * its brightness and returns three new channels. These are written into a copy of the data, so the
 * alpha bytes and the source stay as they were.
 */
import { type Color, parseHexColor } from '../../../shell/theme/parseHexColor';
import type { PhotoStyle } from '../looks/catalogue';
import type { Pixels } from './avatarImage';

type PhotoFilter = (pixel: Color, luma: number) => Color;

const mapColor = (color: Color, change: (channel: number, index: number) => number) =>
  color.map(change) as Color;

/** Adjusts the saturation first, then the contrast. */
const enhance =
  (saturation: number, contrast: number): PhotoFilter =>
  (pixel, luma) =>
    mapColor(pixel, (channel) => (luma + (channel - luma) * saturation - 128) * contrast + 128);

/**
 * For the pixel 200, 100, 100 the luma is 129.9. Red becomes 258.5 and is stored as 255, green
 * becomes 75.6 and is stored as 76.
 */
const vibrant = enhance(1.55, 1.18);
const subtle = enhance(1.16, 1.1);
const editorial: PhotoFilter = (pixel, luma) => {
  const [red, green, blue] = subtle(pixel, luma);
  return [red * 1.045 + 4, green * 1.01 + 2, blue * 0.94];
};

/**
 * Maps dark tones to a shadow colour, middle tones to the bot's colour and light tones to cream.
 */
function duotone(hex: string): PhotoFilter {
  const color = parseHexColor(hex);
  const shadow: Color = [
    Math.round(0.22 * color[0] + 26),
    Math.round(0.18 * color[1] + 12),
    Math.round(0.22 * color[2] + 30),
  ];
  const light = mapColor([255, 246, 232], (channel, index) =>
    Math.round(channel * 0.82 + 0.18 * (color[index] ?? 0)),
  );
  return (_pixel, luma) => {
    // The added contrast can leave the range: a luma of 255 gives 262.6. Without the limits the
    // blend would overshoot its end colours.
    const tone = Math.min(255, Math.max(0, (luma - 128) * 1.06 + 128)) / 255;
    // Both halves give exactly `color` at 0.5, so there is no visible step between them.
    const [from, to, fraction] =
      tone < 0.5 ? [shadow, color, 2 * tone] : [color, light, 2 * (tone - 0.5)];
    return mapColor(from, (channel, index) => channel + ((to[index] ?? 0) - channel) * fraction);
  };
}

export function applyPhotoStyle({ data, width, height }: Pixels, style: PhotoStyle, hex: string) {
  const result = new Uint8ClampedArray(data);
  if (style === 'original') return { data: result, width, height };
  // The duotone colours are computed once per photo, not per pixel, and also when another filter
  // is chosen.
  const applyFilter = { vibrant, editorial, duotone: duotone(hex) }[style];
  for (let at = 0; at < data.length; at += 4) {
    const pixel: Color = [data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0];
    const luma = 0.299 * pixel[0] + 0.587 * pixel[1] + 0.114 * pixel[2];
    // The filters need not limit their values, because `Uint8ClampedArray` clamps and rounds
    // them.
    result.set(applyFilter(pixel, luma), at);
  }
  return { data: result, width, height };
}
