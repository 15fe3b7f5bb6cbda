import { useLayoutEffect } from 'react';
import { draftStorage } from '../../engine/deviceStorage';
import { sendMessage } from '../../engine/endpoints/sendMessage';
import { newUuid } from '../../engine/newUuid';
import { onUserSignOut } from '../../engine/pageEvents';
import type { Message } from '../../engine/records/types';
import { findSentDraft } from '../../engine/sentDrafts';
import { createStore } from '../../engine/store';
import type { EngineState } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import type { SplitTarget } from './splitTargets';

export const splitDraftKey = (threadId: string) => `tolva.split70.draft.${threadId}`;
const readStoredDraft = (threadId: string) => draftStorage.read(splitDraftKey(threadId)) ?? '';

interface PendingSend {
  state: 'running' | 'failed';
  text: string;
  /** A retry with the same text uses the same id, because the first attempt may have arrived. */
  sendId: string;
}

interface PaneDrafts {
  /** The unsent text of each thread, by thread id. */
  drafts: Record<string, string>;
  pendingSends: Record<string, PendingSend | undefined>;
}

/** This state is global, because the pane may be closed while a message is being sent. */
export const paneDrafts = createStore<PaneDrafts>({ drafts: {}, pendingSends: {} });

onUserSignOut(() => paneDrafts.set({ drafts: {}, pendingSends: {} }));

const setSplitDraft = (threadId: string, text: string) =>
  paneDrafts.set(({ drafts }) => ({ drafts: { ...drafts, [threadId]: text } }));

export const readSplitDraft = (threadId: string): string =>
  paneDrafts.get().drafts[threadId] ?? readStoredDraft(threadId);

export function useSplitDraft(threadId: string): string {
  // Copies the draft into the store, so that later changes in other tabs do not show here.
  useLayoutEffect(() => setSplitDraft(threadId, readSplitDraft(threadId)), [threadId]);
  return useStore(paneDrafts, () => readSplitDraft(threadId));
}

export function writeSplitDraft(threadId: string, text: string): void {
  setSplitDraft(threadId, text);
  if (text) draftStorage.write(splitDraftKey(threadId), text);
  else draftStorage.remove(splitDraftKey(threadId));
}

/**
 * Removes a draft that this tab has only taken over from another one, if the thread has the user's
 * message with that text.
 */
export function dropSentSplitDraft(threadId: string, messages: Message[] = []): void {
  const sent = messages.filter(({ role }) => role === 'user');
  if (findSentDraft(splitDraftKey(threadId), readSplitDraft(threadId), sent))
    writeSplitDraft(threadId, '');
}

/** Sends the draft of a thread. Text that is typed meanwhile is kept. */
export async function sendSplitDraft(
  { api, mergeThreadSeq70, loadThread }: EngineState,
  { botId, threadId }: SplitTarget,
): Promise<void> {
  const draft = readSplitDraft(threadId);
  const text = draft.trim();
  const last = paneDrafts.get().pendingSends[threadId];
  if (!text || last?.state === 'running') return;

  const setPendingSend = (sending?: PendingSend) =>
    paneDrafts.set(({ pendingSends }) => ({
      pendingSends: { ...pendingSends, [threadId]: sending },
    }));
  const sendId = last?.text === text ? last.sendId : newUuid();
  setPendingSend({ state: 'running', text, sendId });
  try {
    const { message } = await sendMessage(api, botId, threadId, text, sendId);
    if (message) mergeThreadSeq70(threadId, [message]);
  } catch {
    setPendingSend({ state: 'failed', text, sendId });
    return;
  }
  const newDraft = readSplitDraft(threadId);
  if (newDraft.startsWith(draft))
    writeSplitDraft(threadId, newDraft.slice(draft.length).trimStart());
  setPendingSend();
  void loadThread(botId, threadId);
}
