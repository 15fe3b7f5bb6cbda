/*
 * Describes cleanups as data: an action leads to a label and a scope, from which a preview request
 * is built with nothing pinned. Pinning makes a new request out of the old one, and the expiry
 * check tells whether a loaded preview may still be committed.
 */
import type { CleanupPreview } from '../../engine/storageRecords';

export type CleanupAction = 'archive' | 'quarantine' | 'logs' | 'restore' | 'purge';

export const CLEANUP_ACTION_LABELS: Record<CleanupAction, string> = {
  archive: 'Архивировать медиа',
  quarantine: 'Карантин',
  logs: 'Очистить логи и кэш',
  restore: 'Восстановить из карантина',
  purge: 'Удалить архив и корзину навсегда',
};

/** In bytes. A cleanup selects only items that are larger than this. */
const CLEANUP_MIN_BYTES_EXCLUSIVE = 102_400;
const minBytesExclusive = CLEANUP_MIN_BYTES_EXCLUSIVE;

export interface CleanupRequest {
  action: CleanupAction;
  selection: { scope: string; minBytesExclusive?: number; pinnedIds: string[] };
}

/**
 * Only the media and bots scopes carry the size limit; for the others the field is absent from the
 * selection.
 */
const scopes: Record<CleanupAction, Omit<CleanupRequest['selection'], 'pinnedIds'>> = {
  archive: { scope: 'media', minBytesExclusive },
  quarantine: { scope: 'bots', minBytesExclusive },
  logs: { scope: 'logs_cache' },
  purge: { scope: 'archive_trash' },
  restore: { scope: 'trash' },
};

export const cleanupPreviewRequest = (action: CleanupAction): CleanupRequest => ({
  action,
  selection: { ...scopes[action], pinnedIds: [] },
});

/** Adds an item to the pinned ones, which the cleanup keeps, or removes it. */
export function togglePin({ action, selection }: CleanupRequest, id: string): CleanupRequest {
  const { pinnedIds } = selection;
  const others = pinnedIds.filter((one) => one !== id);
  // Toggling a in [b] gives [b, a]. Toggling it again filters it out, and the shorter list shows
  // that it was pinned.
  const isPinned = others.length < pinnedIds.length;
  return { action, selection: { ...selection, pinnedIds: isPinned ? others : [...others, id] } };
}

export function isPreviewExpired({ expiresAt }: Pick<CleanupPreview, 'expiresAt'>): boolean {
  if (expiresAt === null || expiresAt === '') return false;
  // The negated comparison also treats an unreadable date as expired, because its time is NaN and
  // NaN > now is false. Only a missing date means that the preview does not expire.
  return !(new Date(expiresAt).getTime() > Date.now());
}
