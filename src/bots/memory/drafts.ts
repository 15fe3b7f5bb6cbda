import type { MemoryFile } from '../../engine/endpoints/memory';
import { createStore } from '../../engine/store';

/** A text that was changed and not saved yet, with the file as it was when the change began. */
export interface MemoryDraft {
  file: MemoryFile;
  text: string;
}

type Drafts = Record<string, MemoryDraft | undefined>;

/** They last as long as the page, whatever is opened meanwhile; the key is bot and path. */
export const drafts = createStore<Drafts>({});

export const draftKey = (botId: string, path: string): string => `${botId} ${path}`;

export const draftPaths = (all: Drafts, botId: string): string[] =>
  Object.entries(all).flatMap(([key, draft]) =>
    draft && key === draftKey(botId, draft.file.path) ? [draft.file.path] : [],
  );

/** A text that is again as in its file needs no keeping. */
export function keepDraft(botId: string, file: MemoryFile, text: string): void {
  const draft = text === file.text ? undefined : { file, text };
  drafts.set({ [draftKey(botId, file.path)]: draft });
}
