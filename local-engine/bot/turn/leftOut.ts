import type { Workspace } from '../../context';
import { findFileByPath } from '../../homes/files/files';
import { MOST_SHOWN_BYTES } from '../../homes/files/showPicture';
import type { AttachmentRecord, MessageRecord } from '../../wire';
import { PICTURE_TOKENS } from './countMessage';

/** How much of the window pictures may take: those that tools have brought, and all of them. */
const SHARE = { fromTools: 1 / 4, all: 1 / 2 };
const MOST_FROM_TOOLS = 10;
/** Makers take requests of 20 MB and more. On the way a picture grows by a third. */
const MOST_BYTES = 14 * 1024 * 1024;

const roomFor = (tokens: number): number => Math.max(1, Math.floor(tokens / PICTURE_TOKENS));

/** The oldest of many pictures leave several at a time: each change costs the whole request anew. */
function findOldest(pictures: AttachmentRecord[], most: number): AttachmentRecord[] {
  const piece = Math.ceil(most / 2);
  const gone = Math.ceil(Math.max(0, pictures.length - most) / piece) * piece;
  return pictures.slice(0, gone);
}

/** Those for which a request has no room when it holds the newer ones. */
function findTooMany(w: Workspace, pictures: AttachmentRecord[], most: number): AttachmentRecord[] {
  let bytes = 0;
  return pictures.toReversed().filter(({ path }, index) => {
    bytes += Math.min(findFileByPath(w, path)?.bytes ?? 0, MOST_SHOWN_BYTES);
    return index >= most || bytes > MOST_BYTES;
  });
}

/** The pictures of a message, or of its step. */
export const picturesOf = ({ attachments = [], tool }: MessageRecord): AttachmentRecord[] =>
  [...attachments, ...(tool?.pictures ?? [])].filter(({ kind }) => kind === 'image');

/** The pictures of a conversation that are only named in it. */
export function findLeftOut(
  w: Workspace,
  branch: MessageRecord[],
  window: number,
): Set<AttachmentRecord> {
  const fromTools = branch.filter(({ role }) => role === 'bot').flatMap(picturesOf);
  const most = Math.min(MOST_FROM_TOOLS, roomFor(window * SHARE.fromTools));
  return new Set([
    ...findOldest(fromTools, most),
    ...findTooMany(w, branch.flatMap(picturesOf), roomFor(window * SHARE.all)),
  ]);
}
