import { deviceStorage, deviceStorageKeys } from '../../engine/deviceStorage';
import { watch } from '../../shell/engineState/watch';
import { prependToDraft } from '../composerState';
import type { ComposerParts } from '../types';
import { getFilesKey } from './persistDraftFiles';
import { getDraftKey } from './persistDrafts';
import { readDraft } from './storedText';

/**
 * Moves a draft from the storage key of an earlier version, which identified the account
 * differently. A thread belongs to one account, so the draft is by the same user. Returns whether
 * there was one.
 */
function moveOldDraft(storageKey: string): boolean {
  if (deviceStorage.read(storageKey) !== null) return false;
  const accounts = /^tolva\.draft\.v1\.(session|loopback)-/;
  const thread = storageKey.replace(/^tolva\.draft\.v1\.[^.]*/, '');
  const key = deviceStorageKeys().find((name) => accounts.test(name) && name.endsWith(thread));
  const text = key && deviceStorage.read(key);
  if (!text) return false;
  deviceStorage.remove(key);
  const isMoved = deviceStorage.write(storageKey, text);
  if (!isMoved) deviceStorage.write(key, text);
  return isMoved;
}

/** Restores drafts that an earlier version has stored. Returns a function that stops this. */
export function restoreOldDrafts({ engine, composer }: Pick<ComposerParts, 'engine' | 'composer'>) {
  const restore = () => {
    const threadId = engine.get().selection?.threadId;
    const draftKey = threadId && getDraftKey(engine, threadId);
    if (!draftKey) return;
    moveOldDraft(getFilesKey(draftKey));
    if (moveOldDraft(draftKey)) prependToDraft(composer, threadId, readDraft(draftKey));
  };
  restore();
  return watch(engine, ['selection', 'session'], restore);
}
