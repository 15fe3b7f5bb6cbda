import type { Workspace } from '../../context';
import type { AttachmentRecord, MessageRecord } from '../../wire';
import { findFileByPath } from '../../workspaces/files/files';
import { MAX_IMAGE_BYTES } from '../../workspaces/files/prepareImage';
import { PICTURE_TOKENS } from './messageTokens';
import { MAX_FILE_BYTES } from './sentFiles';

/** The share of the context window for pictures from tools, and for all pictures. */
const SHARE = { fromTools: 1 / 4, all: 1 / 2 };
const MAX_FROM_TOOLS = 10;

const countFitting = (tokens: number): number => Math.max(1, Math.floor(tokens / PICTURE_TOKENS));

/**
 * Returns the oldest pictures above the limit, rounded up to half of the limit. Each change
 * invalidates the provider's cache, so several pictures are removed at once.
 */
function findOldestPictures(pictures: AttachmentRecord[], limit: number): AttachmentRecord[] {
  const step = Math.ceil(limit / 2);
  const removed = Math.ceil(Math.max(0, pictures.length - limit) / step) * step;
  return pictures.slice(0, removed);
}

/** Returns the older pictures that no longer fit into a request with the newer ones. */
function findPicturesOverLimit(
  w: Workspace,
  pictures: AttachmentRecord[],
  limit: number,
): AttachmentRecord[] {
  let bytes = 0;
  return pictures.toReversed().filter(({ path }, index) => {
    bytes += Math.min(findFileByPath(w, path)?.bytes ?? 0, MAX_IMAGE_BYTES);
    return index >= limit || bytes > MAX_FILE_BYTES;
  });
}

/** Returns the pictures of a message and of its tool step. */
export const getPictures = ({ attachments = [], tool }: MessageRecord): AttachmentRecord[] =>
  [...attachments, ...(tool?.pictures ?? [])].filter(({ kind }) => kind === 'image');

/** Returns the pictures that are only mentioned by name, to save space. */
export function findOmittedPictures(
  w: Workspace,
  branch: MessageRecord[],
  window: number,
  maxPictures = Number.POSITIVE_INFINITY,
): Set<AttachmentRecord> {
  const fromTools = branch.filter(({ role }) => role === 'bot').flatMap(getPictures);
  const limit = Math.min(MAX_FROM_TOOLS, countFitting(window * SHARE.fromTools));
  const limitOfAll = Math.min(maxPictures, countFitting(window * SHARE.all));
  return new Set([
    ...findOldestPictures(fromTools, limit),
    ...findPicturesOverLimit(w, branch.flatMap(getPictures), limitOfAll),
  ]);
}
