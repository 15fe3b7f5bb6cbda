import { readJson, tabStorage } from './deviceStorage';
import { onUserSignOut } from './pageEvents';
import { asRecord } from './records/coerce';
import { createStore, type Store } from './store';

type Drafts<Draft> = Record<string, Draft | undefined>;

/** Unsaved input of the user by its key. It lasts as long as the browser tab. */
export function createTabDrafts<Draft>(
  storageKey: string,
  isDraft: (value: unknown) => value is Draft,
): Store<Drafts<Draft>> {
  const readDrafts = (): Drafts<Draft> =>
    Object.fromEntries(
      Object.entries(asRecord(readJson(tabStorage, storageKey))).filter(
        (entry): entry is [string, Draft] => isDraft(entry[1]),
      ),
    );
  const drafts = createStore(readDrafts());
  drafts.subscribe(() => tabStorage.write(storageKey, JSON.stringify(drafts.get())));
  onUserSignOut(() => {
    drafts.set((all) => Object.fromEntries(Object.keys(all).map((key) => [key, undefined])));
  });
  // Signing in sends this event without a key after the user's drafts have been restored to the
  // tab storage.
  window.addEventListener('storage', ({ key }) => {
    if (key === null) drafts.set(readDrafts());
  });
  return drafts;
}
