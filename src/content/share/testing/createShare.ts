import type { CanvasShareRecord } from '../shareRecords';

export const day = 86_400_000;
export const now = Date.now();

/** A link that is valid for one more day. */
export const createShare = (
  id: string,
  changes: Partial<CanvasShareRecord> = {},
): CanvasShareRecord => ({
  id,
  url: '',
  expiresAt: now + day,
  createdAt: now,
  ttl: '24h',
  brandMode: 'tolva',
  hasPin: false,
  version: 1,
  ...changes,
});
