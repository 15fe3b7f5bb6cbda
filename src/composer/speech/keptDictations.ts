import { onUserSignOut } from '../../engine/pageEvents';
import { readLastPersonId } from '../../shell/engineState/session/personalStorage';
import type { Attachments, ComposerParts } from '../types';
import { createDictation, type Dictation } from './createDictation';
import { dictatedMessage } from './dictatedMessage';

/** By person and thread. What was said outlasts the chat, as what is written does. */
const kept = new WeakMap<object, Map<string, Dictation>>();

const keyOf = (threadId: string) => `${readLastPersonId()} ${threadId}`;

function dictationsOf(composer: object): Map<string, Dictation> {
  const known = kept.get(composer);
  if (known) return known;
  const dictations = new Map<string, Dictation>();
  kept.set(composer, dictations);
  onUserSignOut(() => {
    for (const [key, dictation] of dictations) {
      if (dictation.setAside()) continue;
      dictation.forget();
      dictations.delete(key);
    }
  });
  return dictations;
}

/** The dictation of a thread, with all that waits in it since the thread was left. */
export function takeDictation(
  parts: Pick<ComposerParts, 'engine' | 'composer'>,
  attachments: Pick<Attachments, 'attach'>,
  threadId: string,
): Dictation {
  const dictations = dictationsOf(parts.composer);
  const key = keyOf(threadId);
  const known = dictations.get(key);
  if (known) return known;
  const dictation = createDictation(dictatedMessage(parts, attachments, threadId));
  dictations.set(key, dictation);
  return dictation;
}

/** The thread is left. What was said in it still becomes text, or waits there. */
export function leaveDictation({ composer }: Pick<ComposerParts, 'composer'>, threadId: string) {
  const dictations = dictationsOf(composer);
  const key = keyOf(threadId);
  const dictation = dictations.get(key);
  if (!dictation || dictation.leave()) return;
  dictation.forget();
  dictations.delete(key);
}
