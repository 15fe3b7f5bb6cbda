/*
 * Recolours a photo pixel by pixel: applyPhotoStyle works out the luma, hands it with the colour
 * to one treatment and writes three channels into a copy, so alpha keeps its value. A treatment
 * may return fractions or values outside 0 to 255, because the clamped array brings them into
 * range on writing.
 */
import { type Color, parseHexColor } from '../../../shell/theme/parseHexColor';
import type { PhotoStyle } from '../looks/catalogue';
import type { Pixels } from './crop';

type Treatment = (pixel: Color, luma: number) => Color;

const mapColor = (color: Color, change: (channel: number, at: number) => number) =>
  color.map(change) as Color;

/** Saturation first, then contrast. */
const enhance =
  (saturation: number, contrast: number): Treatment =>
  (pixel, luma) =>
    mapColor(pixel, (c) => (luma + (c - luma) * saturation - 128) * contrast + 128);

/**
 * A grey of 128 passes unchanged, as its channels equal the luma and 128 is the pivot of the
 * contrast.
 */
const vibrant = enhance(1.55, 1.18);
const clear = enhance(1.16, 1.1);
const editorial: Treatment = (pixel, luma) => {
  const [red, green, blue] = clear(pixel, luma);
  return [red * 1.045 + 4, green * 1.01 + 2, blue * 0.94];
};

/** From a dark shadow through the bot's colour to a cream light. */
function duotone(hex: string): Treatment {
  const color = parseHexColor(hex);
  const shadow: Color = [
    Math.round(0.22 * color[0] + 26),
    Math.round(0.18 * color[1] + 12),
    Math.round(0.22 * color[2] + 30),
  ];
  const light = mapColor([255, 246, 232], (c, at) =>
    Math.round(c * 0.82 + 0.18 * (color[at] ?? 0)),
  );
  return (_pixel, luma) => {
    // The contrast can leave the range, so the clamp keeps `share` within 0 to 1: luma 0 gives
    // -7.68, hence tone 0 and the plain shadow.
    const tone = Math.min(255, Math.max(0, (luma - 128) * 1.06 + 128)) / 255;
    const [from, to, share] =
      tone < 0.5 ? [shadow, color, 2 * tone] : [color, light, 2 * (tone - 0.5)];
    return mapColor(from, (c, at) => c + ((to[at] ?? 0) - c) * share);
  };
}

/** Gives a photo one of the four treatments; the pixels given stay as they are. */
export function applyPhotoStyle({ data, width, height }: Pixels, style: PhotoStyle, hex: string) {
  const result = new Uint8ClampedArray(data);
  if (style === 'original') return { data: result, width, height };
  // All three are built on each call, so `hex` is parsed even for the styles that ignore it.
  const treat = { vibrant, editorial, duotone: duotone(hex) }[style];
  for (let at = 0; at < data.length; at += 4) {
    const pixel: Color = [data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0];
    const luma = 0.299 * pixel[0] + 0.587 * pixel[1] + 0.114 * pixel[2];
    // The array itself clamps and rounds.
    result.set(treat(pixel, luma), at);
  }
  return { data: result, width, height };
}
