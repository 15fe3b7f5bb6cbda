import type { MemoryFile } from '../../engine/endpoints/memory';
import { isRecord } from '../../engine/records/coerce';
import { createTabDrafts } from '../../engine/tabDrafts';

/** An unsaved text, with the file as it was when the edit started. */
export interface MemoryDraft {
  file: MemoryFile;
  text: string;
}

const isDraft = (value: unknown): value is MemoryDraft =>
  isRecord(value) &&
  typeof value.text === 'string' &&
  isRecord(value.file) &&
  [value.file.path, value.file.text, value.file.hash].every((field) => typeof field === 'string');

const STORAGE_KEY = 'tolva-memory-drafts';

/** The unsaved notes by the keys that `draftKey` creates. */
export const drafts = createTabDrafts(STORAGE_KEY, isDraft);

export const draftKey = (botId: string, path: string): string => `${botId} ${path}`;

export const draftPaths = (all: ReturnType<typeof drafts.get>, botId: string): string[] =>
  Object.entries(all).flatMap(([key, draft]) =>
    draft && key === draftKey(botId, draft.file.path) ? [draft.file.path] : [],
  );

/** Saves the text as a draft, or removes the draft if the text is the same as in the file. */
export function saveDraft(botId: string, file: MemoryFile, text: string): void {
  const draft = text === file.text ? undefined : { file, text };
  drafts.set({ [draftKey(botId, file.path)]: draft });
}
