import { readJson, tabStorage } from '../../engine/deviceStorage';
import type { MemoryFile } from '../../engine/endpoints/memory';
import { onUserSignOut } from '../../engine/pageEvents';
import { asRecord, isRecord } from '../../engine/records/coerce';
import { createStore } from '../../engine/store';

/** A text that was changed and not saved yet, with the file as it was when the change began. */
export interface MemoryDraft {
  file: MemoryFile;
  text: string;
}

type Drafts = Record<string, MemoryDraft | undefined>;

const KEY = 'tolva-memory-drafts';

const isDraft = (value: unknown): value is MemoryDraft =>
  isRecord(value) &&
  typeof value.text === 'string' &&
  isRecord(value.file) &&
  [value.file.path, value.file.text, value.file.hash].every((part) => typeof part === 'string');

const readDrafts = (): Drafts =>
  Object.fromEntries(
    Object.entries(asRecord(readJson(tabStorage, KEY))).filter(
      (entry): entry is [string, MemoryDraft] => isDraft(entry[1]),
    ),
  );

/** They last as long as the tab, whatever is opened meanwhile; the key is bot and path. */
export const drafts = createStore<Drafts>(readDrafts());
drafts.subscribe(() => tabStorage.write(KEY, JSON.stringify(drafts.get())));

onUserSignOut(() => {
  drafts.set((all) => Object.fromEntries(Object.keys(all).map((key) => [key, undefined])));
});

// A person who comes back finds theirs again.
window.addEventListener('storage', ({ key }) => {
  if (key === null) drafts.set(readDrafts());
});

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
