import { readLastPersonId } from '../../shell/engineState/session/personalStorage';
import { focusComposer, setDraft } from '../composerState';
import type { Attachments, ComposerParts } from '../types';
import type { DictatedMessage } from './DictationSession';

/** Gives a dictation access to the draft of its thread, even while another thread is open. */
export function createDictatedMessage(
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
