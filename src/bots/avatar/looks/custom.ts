/*
 * Turns an unknown stored value into a picture that the avatar can show, or into undefined. Photos
 * are checked by size and form, drawings go through the SVG check, and lions are looked up by id
 * in the catalogue.
 */
import { brandLions, photoStyles } from './catalogue';
import type { MascotCustom } from './defaultLook';
import { sanitizeAvatarSvg } from './svgCheck';

export const AVATAR_PHOTO_MAX_BYTES = 48 * 1024;

const photoDataUrl = /^data:image\/(?:webp|jpeg|png);base64,[A-Za-z0-9+/]+={0,2}$/;

/** How many bytes a data URL stands for, roughly. */
export const dataUrlBytes = (url: string) =>
  Math.floor(((url.length - url.indexOf(',') - 1) * 3) / 4);

export const isAvatarPhotoDataUrl = (text: unknown): text is string =>
  typeof text === 'string' &&
  dataUrlBytes(text) <= AVATAR_PHOTO_MAX_BYTES &&
  photoDataUrl.test(text);

/** What is left of a stored picture after all checks, if anything. */
export function normalizeMascotCustom(value: unknown): MascotCustom | undefined {
  if (typeof value !== 'object' || value === null) return;
  const { kind, id, src, style, svg } = value as Record<string, unknown>;
  if (kind === 'photo' && isAvatarPhotoDataUrl(src)) {
    // The result is a new object, so additional stored properties are dropped. An unknown style
    // becomes `editorial`.
    return { kind, src, style: photoStyles.find((one) => one === style) ?? 'editorial' };
  }
  if (kind === 'svg') {
    const checked = sanitizeAvatarSvg(svg);
    return checked ? { kind, svg: checked } : undefined;
  }
  const lion = kind === 'lion' && brandLions.find((one) => one.id === id);
  return lion ? { kind: 'lion', id: lion.id } : undefined;
}
