/*
 * Walks through the file parts of a request and turns the reason noted on a part into a notice on
 * the turn. Reasons that are certain for a file give a notice at once. Refusals that cannot yet be
 * tied to one file are gathered by name and end in a single shared notice.
 */
import type { ModelMessage } from 'ai';
import { addNoticeOnce } from './addNoticeOnce';
import type { SkippedFile } from './formatFile';
import type { RefusedFiles } from './refusedFiles';
import { getFileNotes, listParts } from './sentFiles';
import { shortenList } from './shorten';
import type { Turn } from './turn';

const texts: Record<SkippedFile['skipped'], string> = {
  slow: "The file {name} takes too long to read, so I'll answer without it.",
  locked: "The file {name} has a password, so I'll answer without it.",
  damaged: "The file {name} is damaged or of another type, so I'll answer without it.",
  refused: "The provider does not accept the file {name}, so I'll answer without it.",
  textOnly: "The provider does not accept the file {name}, so I'm going by its text.",
};

/** Adds notices about the files in a request that the model does not get as they are. */
export function noticeSkippedFiles(
  turn: Turn,
  messages: ModelMessage[],
  refusedFiles: RefusedFiles,
): void {
  const unclear = new Set<string>();
  for (const part of listParts(messages)) {
    const { id, name, skipped } = getFileNotes(part) as Partial<SkippedFile>;
    // The cast checks nothing at run time, so parts that lack one of these notes are passed over
    // here.
    if (!id || !name || !skipped) continue;
    const isRefused = skipped === 'refused' || skipped === 'textOnly';
    // If a.pdf is refused but not known as such, and b.pdf is locked, b.pdf gets its own notice
    // now and a.pdf waits for the shared one.
    if (isRefused && !refusedFiles.isKnown(id)) unclear.add(name);
    else addNoticeOnce(turn, { text: texts[skipped], values: { name } });
  }
  if (unclear.size === 0) return;
  const text =
    "The provider does not accept one of these files, so I'll answer without opening them: {files}.";
  addNoticeOnce(turn, { text, values: { files: shortenList([...unclear]) } });
}
