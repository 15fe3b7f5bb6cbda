import { readJson, tabStorage } from '../../engine/deviceStorage';
import type { MemoryFile } from '../../engine/endpoints/memory';
import { onUserSignOut } from '../../engine/pageEvents';
import { asRecord, isRecord } from '../../engine/records/coerce';
import { createStore } from '../../engine/store';

/** An unsaved text, with the file as it was when the edit started. */
export interface MemoryDraft {
  file: MemoryFile;
  text: string;
}

type Drafts = Record<string, MemoryDraft | undefined>;

const STORAGE_KEY = 'tolva-memory-drafts';

const isDraft = (value: unknown): value is MemoryDraft =>
  isRecord(value) &&
  typeof value.text === 'string' &&
  isRecord(value.file) &&
  [value.file.path, value.file.text, value.file.hash].every((field) => typeof field === 'string');

const readDrafts = (): Drafts =>
  Object.fromEntries(
    Object.entries(asRecord(readJson(tabStorage, STORAGE_KEY))).filter(
      (entry): entry is [string, MemoryDraft] => isDraft(entry[1]),
    ),
  );

/** The drafts last as long as the browser tab. `draftKey` creates the keys. */
export const drafts = createStore<Drafts>(readDrafts());
drafts.subscribe(() => tabStorage.write(STORAGE_KEY, JSON.stringify(drafts.get())));

onUserSignOut(() => {
  drafts.set((all) => Object.fromEntries(Object.keys(all).map((key) => [key, undefined])));
});

// Signing in sends this event without a key after the user's drafts have been restored to the tab
// storage.
window.addEventListener('storage', ({ key }) => {
  if (key === null) drafts.set(readDrafts());
});

export const draftKey = (botId: string, path: string): string => `${botId} ${path}`;

export const draftPaths = (all: Drafts, botId: string): string[] =>
  Object.entries(all).flatMap(([key, draft]) =>
    draft && key === draftKey(botId, draft.file.path) ? [draft.file.path] : [],
  );

/** Saves the text as a draft, or removes the draft if the text is the same as in the file. */
export function saveDraft(botId: string, file: MemoryFile, text: string): void {
  const draft = text === file.text ? undefined : { file, text };
  drafts.set({ [draftKey(botId, file.path)]: draft });
}
