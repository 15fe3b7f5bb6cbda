import { isSentElsewhere, markSent, onSentElsewhere } from '../../engine/sentDrafts';
import { runCleanups, watch } from '../../shell/engineState/watch';
import { setDraft, updateFiles } from '../composerState';
import type { ComposerParts } from '../types';
import { getFilesKey } from './persistDraftFiles';
import { getDraftKey } from './persistDrafts';
import { readDraft, writeDraft } from './storedText';

type Parts = Pick<ComposerParts, 'engine' | 'composer'>;

/** Saves the draft of a thread on this device immediately. `text` replaces the current draft. */
export function saveDraft({ engine, composer }: Parts, threadId: string, text?: string): void {
  const key = getDraftKey(engine, threadId);
  if (key) writeDraft(key, text ?? composer.get().drafts[threadId] ?? '');
}

/** Tells the other tabs that the stored draft of a thread was sent. */
export function markDraftSent({ engine }: Pick<Parts, 'engine'>, threadId: string): void {
  const key = getDraftKey(engine, threadId);
  if (!key) return;
  markSent(key);
  markSent(getFilesKey(key));
}

/**
 * Removes the drafts that other tabs have sent, unless something was typed here since. Returns a
 * function that stops this.
 */
export function removeSentDrafts({ engine, composer }: Parts): () => void {
  const update = () => {
    const { drafts, files } = composer.get();
    for (const threadId of Object.keys({ ...drafts, ...files })) {
      const key = getDraftKey(engine, threadId);
      if (!key) continue;
      // What was typed here a moment ago is not stored yet.
      if (isSentElsewhere(key) && drafts[threadId] === readDraft(key))
        setDraft(composer, threadId, '');
      if (files[threadId]?.length && isSentElsewhere(getFilesKey(key)))
        updateFiles(composer, threadId, () => []);
    }
  };
  update();
  const stops = [onSentElsewhere(update), watch(engine, ['selection', 'session'], update)];
  return () => runCleanups(stops);
}
