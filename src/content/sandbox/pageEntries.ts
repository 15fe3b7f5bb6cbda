import { whenPersonLeaves } from '../../engine/pageEvents';
import type { Entries } from '../../engine/sandbox/entries';
import { createStore } from '../../engine/store';

/**
 * What was entered into each page, by its artifact. The card in the chat and the large view are two
 * frames of one page, and neither may seem to have lost what was entered into the other.
 */
const known = createStore({ pages: new Map<string, Entries>(), teller: '' });
whenPersonLeaves(() => known.set({ pages: new Map(), teller: '' }));

/** `teller` names the frame, which needs not hear of its own entries. */
export function keepEntries(artifactId: string, entries: Entries, teller: string): void {
  known.set(({ pages }) => ({ pages: new Map(pages).set(artifactId, entries), teller }));
}

/** Tells a frame what is known already and what other frames report, until the returned function is called. */
export function followEntries(
  artifactId: string,
  listener: string,
  show: (entries: Entries) => void,
): () => void {
  let shown: Entries | undefined;
  const update = () => {
    const { pages, teller } = known.get();
    const entries = pages.get(artifactId);
    if (entries === shown) return;
    shown = entries;
    if (entries && teller !== listener) show(entries);
  };
  update();
  return known.subscribe(update);
}
