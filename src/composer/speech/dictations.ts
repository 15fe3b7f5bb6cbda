import { onUserSignOut } from '../../engine/pageEvents';
import { readLastPersonId } from '../../shell/engineState/session/personalStorage';
import { focusComposer, getComposerState, setDraft } from '../composerState';
import type { Attachments, ComposerParts } from '../types';
import { createDictation, type Dictation } from './createDictation';
import type { DictatedMessage } from './DictationSession';

/** Gives a dictation access to the draft of its thread, even while another thread is open. */
function createDictatedMessage(
  { engine, composer }: Pick<ComposerParts, 'engine' | 'composer'>,
  attachments: Pick<Attachments, 'attach'>,
  threadId: string,
): DictatedMessage {
  const person = readLastPersonId();
  const read = () => composer.get().drafts[threadId] ?? '';
  const write = (text: string) => setDraft(composer, threadId, text);
  return {
    read,
    isEmpty: () => !read() && !composer.get().files[threadId]?.length,
    lastSent() {
      const { lastSent } = composer.get();
      return lastSent?.threadId === threadId ? lastSent : null;
    },
    write,
    append(text) {
      write([read().trim(), text].filter(Boolean).join(' '));
      if (engine.get().selection?.threadId === threadId) focusComposer();
    },
    attach: (file) => void attachments.attach([file], threadId),
    // Signing out clears the draft. Dictations must not take that for a change by the user.
    subscribe: (listener) =>
      composer.subscribe(() => {
        if (readLastPersonId() === person) listener();
      }),
  };
}

/** The dictations by user and thread. Like the drafts, they outlive the chat component. */
const dictationsByComposer = new WeakMap<object, Map<string, Dictation>>();

const getKey = (threadId: string) => `${readLastPersonId()} ${threadId}`;

function getDictations(composer: object): Map<string, Dictation> {
  const known = dictationsByComposer.get(composer);
  if (known) return known;
  const dictations = new Map<string, Dictation>();
  dictationsByComposer.set(composer, dictations);
  onUserSignOut(() => {
    for (const [key, dictation] of dictations) {
      if (dictation.suspend()) continue;
      dictation.dispose();
      dictations.delete(key);
    }
  });
  return dictations;
}

/** Returns the dictation of a thread, including a recording from an earlier visit. */
export function getDictation(
  parts: Pick<ComposerParts, 'engine' | 'composer'>,
  attachments: Pick<Attachments, 'attach'>,
  threadId: string,
): Dictation {
  const dictations = getDictations(parts.composer);
  const key = getKey(threadId);
  const known = dictations.get(key);
  if (known) return known;
  const dictation = createDictation(createDictatedMessage(parts, attachments, threadId));
  dictations.set(key, dictation);
  return dictation;
}

/**
 * Called when the user leaves a thread. Recordings are still transcribed, or wait for the next
 * visit.
 */
export function detachDictation({ composer }: Pick<ComposerParts, 'composer'>, threadId: string) {
  const dictations = getDictations(composer);
  const key = getKey(threadId);
  const dictation = dictations.get(key);
  if (!dictation || dictation.detach()) return;
  dictation.dispose();
  dictations.delete(key);
}

/**
 * Ends every dictation before a call starts, because both would record the same words. The
 * dictated text still goes to its draft.
 */
export function endDictations(engine: object): void {
  for (const dictation of getDictations(getComposerState(engine)).values()) dictation.detach();
}
