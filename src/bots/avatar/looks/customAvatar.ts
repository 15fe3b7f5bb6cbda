/*
 * Accepts a stored avatar only as a known lion, a small photo or a sanitized drawing. Each
 * accepted kind is rebuilt from its checked fields, so unknown properties do not survive.
 */
import { brandLions, photoStyles } from './catalogue';
import type { MascotCustom } from './defaultLook';
import { sanitizeAvatarSvg } from './sanitizeAvatarSvg';

export const AVATAR_PHOTO_MAX_BYTES = 48 * 1024;

/**
 * The pattern covers the whole text: one of three image types, then at least one base64 character
 * and at most two `=`.
 */
const photoDataUrl = /^data:image\/(?:webp|jpeg|png);base64,[A-Za-z0-9+/]+={0,2}$/;

export const estimateDataUrlBytes = (url: string) =>
  Math.floor(((url.length - url.indexOf(',') - 1) * 3) / 4);

export const isAvatarPhotoDataUrl = (text: unknown): text is string =>
  typeof text === 'string' &&
  estimateDataUrlBytes(text) <= AVATAR_PHOTO_MAX_BYTES &&
  photoDataUrl.test(text);

/** Validates a stored custom avatar. Returns undefined if it is invalid. */
export function normalizeMascotCustom(value: unknown): MascotCustom | undefined {
  if (typeof value !== 'object' || value === null) return;
  const { kind, id, src, style, svg } = value as Record<string, unknown>;
  if (kind === 'photo' && isAvatarPhotoDataUrl(src)) {
    return { kind, src, style: photoStyles.find((item) => item === style) ?? 'editorial' };
  }
  if (kind === 'svg') {
    const sanitized = sanitizeAvatarSvg(svg);
    return sanitized ? { kind, svg: sanitized } : undefined;
  }
  // A photo with an invalid `src` also gets here. Its `kind` is not `lion`, so the result is
  // undefined.
  const lion = kind === 'lion' && brandLions.find((item) => item.id === id);
  return lion ? { kind: 'lion', id: lion.id } : undefined;
}
