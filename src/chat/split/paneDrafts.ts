import { createTextDrafts } from '../../engine/drafts';
import { sendMessage } from '../../engine/endpoints/sendMessage';
import type { Message } from '../../engine/records/types';
import { createStore } from '../../engine/store';
import type { EngineState } from '../../shell/engineState/types';
import type { SplitTarget } from './splitTargets';

/** The unsent text for each thread. */
export const paneTexts = createTextDrafts('tolva.split70.draft.', 'tolva.split70.send.');

/** This state is global, because the pane may be closed while a message is being sent. */
export const paneSends = createStore<Record<string, 'running' | 'failed' | undefined>>({});

/** Finds messages that have arrived although their response was lost or the page was closed. */
export function confirmArrived(threadId: string, messages: Message[] = []): void {
  for (const { sendId = null } of messages) {
    if (paneTexts.confirmSent(threadId, sendId)) paneSends.set({ [threadId]: undefined });
  }
}

/** Sends the draft of a thread. Text that is typed meanwhile is kept. */
export async function sendPaneDraft(
  { api, mergeThreadSeq70, loadThread }: EngineState,
  { botId, threadId }: SplitTarget,
): Promise<void> {
  const text = paneTexts.get(threadId).trim();
  if (!text || paneSends.get()[threadId] === 'running') return;
  const sendId = paneTexts.getSendId(threadId, text);
  paneSends.set({ [threadId]: 'running' });
  try {
    const { message } = await sendMessage(api, botId, threadId, text, sendId);
    if (message) mergeThreadSeq70(threadId, [message]);
  } catch {
    paneSends.set({ [threadId]: 'failed' });
    return;
  }
  paneTexts.confirmSent(threadId, sendId);
  paneSends.set({ [threadId]: undefined });
  void loadThread(botId, threadId);
}
