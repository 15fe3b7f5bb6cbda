/*
 * Keeps the unsent text and the state of the last send for each thread in one store, and the texts
 * on the device as well. Reads prefer the store and fall back to the device. A send marks its
 * thread as running, then either notes a failure and leaves the draft alone, or removes the sent
 * part and loads the thread again.
 */
import { newId } from '../../engine/client/requestCore';
import { deviceStorage } from '../../engine/deviceStorage';
import { sendMessage } from '../../engine/endpoints/sendMessage';
import { onUserSignOut } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';
import type { EngineState } from '../../shell/engineState/types';
import type { SplitTarget } from './targets';

export const splitDraftKey = (threadId: string) => `tolva.split70.draft.${threadId}`;
const readStored = (threadId: string) => deviceStorage.read(splitDraftKey(threadId)) ?? '';

interface Sending {
  state: 'running' | 'failed';
  text: string;
  /** The same when the same text is sent again, since it may have arrived. */
  sendId: string;
}

interface PaneWriting {
  /** By thread. */
  drafts: Record<string, string>;
  sendings: Record<string, Sending | undefined>;
}

/** Outlives the pane, which may be closed while a message is on its way. */
export const paneWriting = createStore<PaneWriting>({ drafts: {}, sendings: {} });

onUserSignOut(() => paneWriting.set({ drafts: {}, sendings: {} }));

/**
 * An empty string in the store counts as a draft, so a text that was just cleared does not come
 * back from the device.
 */
export const readSplitDraft = (threadId: string): string =>
  paneWriting.get().drafts[threadId] ?? readStored(threadId);

export function writeSplitDraft(threadId: string, text: string): void {
  paneWriting.set(({ drafts }) => ({ drafts: { ...drafts, [threadId]: text } }));
  if (text) deviceStorage.write(splitDraftKey(threadId), text);
  else deviceStorage.remove(splitDraftKey(threadId));
}

/** Sends what is written for a thread. What is written meanwhile stays. */
export async function sendSplitDraft(
  { api, mergeThreadSeq70, loadThread }: EngineState,
  { botId, threadId }: SplitTarget,
): Promise<void> {
  const written = readSplitDraft(threadId);
  const text = written.trim();
  const last = paneWriting.get().sendings[threadId];
  if (!text || last?.state === 'running') return;

  const note = (sending?: Sending) =>
    paneWriting.set(({ sendings }) => ({ sendings: { ...sendings, [threadId]: sending } }));
  // After a failed 'hello', the same text goes out under its old id, and 'hello!' under a new one.
  // A success clears the note, so repeating the text later is a new message.
  const sendId = last?.text === text ? last.sendId : newId();
  note({ state: 'running', text, sendId });
  try {
    const { message } = await sendMessage(api, botId, threadId, text, sendId);
    if (message) mergeThreadSeq70(threadId, [message]);
  } catch {
    note({ state: 'failed', text, sendId });
    return;
  }
  // Compares with the untrimmed draft, since spaces at its start would break the match with
  // `text`. With 'hello' sent and 'hello and more' in the field, 'and more' remains. A draft that
  // no longer starts with the sent text is kept whole.
  const now = readSplitDraft(threadId);
  if (now.startsWith(written)) writeSplitDraft(threadId, now.slice(written.length).trimStart());
  note();
  void loadThread(botId, threadId);
}
