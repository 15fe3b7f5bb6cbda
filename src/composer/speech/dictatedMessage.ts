/*
 * Gives a dictation access to the draft, files and last sent message of one thread in the shared
 * composer state. Text is read afresh on each call, and changes are reported only while the person
 * of its creation is signed in.
 */
import { readLastPersonId } from '../../shell/engineState/session/personalStorage';
import { focusComposer, setDraft } from '../composerState';
import type { Attachments, ComposerParts } from '../types';
import type { DictatedMessage } from './desk';

/** The message of one thread, also while another one is read. */
export function dictatedMessage(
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
    // The store remembers one sent message across threads, so one from another thread counts as
    // null.
    lastSent() {
      const { lastSent } = composer.get();
      return lastSent?.threadId === threadId ? lastSent : null;
    },
    write,
    // Dropping empty parts avoids a leading space in an empty draft.
    append(text) {
      write([read().trim(), text].filter(Boolean).join(' '));
      if (engine.get().selection?.threadId === threadId) focusComposer();
    },
    attach: (file) => void attachments.attach([file], threadId),
    // It is emptied for the next person, which is no change by hand.
    subscribe: (listener) =>
      composer.subscribe(() => {
        if (readLastPersonId() === person) listener();
      }),
  };
}
