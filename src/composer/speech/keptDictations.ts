import { whenPersonLeaves } from '../../engine/pageEvents';
import type { Attachments, ComposerParts } from '../types';
import { createDictation, type Dictation } from './createDictation';
import { dictatedMessage } from './dictatedMessage';

/** By thread. What was said outlasts the chat, as what is written does. */
const kept = new WeakMap<object, Map<string, Dictation>>();

function dictationsOf(composer: object): Map<string, Dictation> {
  const known = kept.get(composer);
  if (known) return known;
  const dictations = new Map<string, Dictation>();
  kept.set(composer, dictations);
  whenPersonLeaves(() => {
    for (const dictation of dictations.values()) dictation.forget();
    dictations.clear();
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
  const known = dictations.get(threadId);
  if (known) return known;
  const dictation = createDictation(dictatedMessage(parts, attachments, threadId));
  dictations.set(threadId, dictation);
  return dictation;
}

/** The thread is left. What was said in it still becomes text, or waits there. */
export function leaveDictation({ composer }: Pick<ComposerParts, 'composer'>, threadId: string) {
  const dictations = dictationsOf(composer);
  const dictation = dictations.get(threadId);
  if (!dictation || dictation.leave()) return;
  dictation.forget();
  dictations.delete(threadId);
}
