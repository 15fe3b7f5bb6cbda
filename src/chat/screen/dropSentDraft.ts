import { setDraft, updateFiles } from '../../composer/composerState';
import type { PendingAttachment } from '../../composer/types';
import type { Message } from '../../engine/records/types';
import { findSentDraft, isTakenOver } from '../../engine/sentDrafts';
import type { ChatParts } from '../ChatParts';
import { readDraft } from './drafts';
import { getFilesKey } from './persistDraftFiles';
import { getDraftKey } from './persistDrafts';

/**
 * Removes a draft that this tab has only taken over from another one, as soon as the thread has the
 * user's message with that text. Returns a function that stops this.
 */
export function dropSentDraft({ engine, composer }: Pick<ChatParts, 'engine' | 'composer'>) {
  let checked: Message[] | undefined;
  const update = () => {
    const { selection, selectedMessages } = engine.get();
    const threadId = selection?.threadId;
    const draftKey = threadId && getDraftKey(engine, threadId);
    if (!draftKey || selectedMessages === checked) return;
    checked = selectedMessages;
    const sent = selectedMessages.filter(({ role }) => role === 'user');
    const { drafts, files } = composer.get();
    const draft = drafts[threadId] ?? '';
    const messages = sent.map(({ text, rawText = text, at }) => ({ text: rawText, at }));
    // What was typed here a moment ago is not stored yet.
    if (findSentDraft(draftKey, draft, messages) && draft === readDraft(draftKey))
      setDraft(composer, threadId, '');
    const paths = sent.flatMap(({ attachments = [] }) => attachments.map(({ path }) => path));
    const isSentFile = ({ uploaded }: PendingAttachment) =>
      uploaded !== undefined && paths.includes(uploaded.path);
    if (isTakenOver(getFilesKey(draftKey)) && files[threadId]?.some(isSentFile))
      updateFiles(composer, threadId, (all) => all.filter((file) => !isSentFile(file)));
  };
  update();
  return engine.subscribe(update);
}
