/*
 * Guards the way of a phrase into the chat. A phrase is normalised and turned into a send id,
 * which the two sets use to recognise repeats; the store then moves from sending to confirmed or
 * error. A baseline taken before sending separates old messages from the reply. Replies are
 * noticed on engine changes only after watchReplies was called.
 */
import { createStore } from '../../../engine/store';
import type { EngineState } from '../../../shell/engineState/types';
import { getCallStore } from '../callStore';
import type { CallTarget } from '../callTypes';
import {
  adjustSentAt,
  createReplyBaseline,
  findNewBotReply,
  hasSpokenMessage,
  type ReplyBaseline,
} from './botReply';
import { sendPhrase } from './sendPhrase';
import { normalizePhrase, voiceCallId } from './voiceCallId';

/** The state of the phrase that was sent last. */
export type PhraseSendState =
  | { phase: 'idle' }
  | { phase: 'sending' | 'confirmed'; text: string }
  | { phase: 'error'; text: string; message: string };

/** Sends phrases of a live call to the chat, each one only once, and detects the bot's reply. */
export function createPhraseSender(engine: EngineState, target: CallTarget) {
  const store = createStore<{ send: PhraseSendState; hasReplied: boolean }>({
    send: { phase: 'idle' },
    hasReplied: false,
  });
  const sending = new Set<string>();
  const confirmed = new Set<string>();
  let baseline: ReplyBaseline | null = null;

  const getSendId = (phrase: string) => voiceCallId(target.callId, phrase);

  function checkReply(): void {
    const { selection, busy, selectedMessages } = engine.get();
    const { send, hasReplied } = store.get();
    // Messages that arrive while the bot is busy may be intermediate, so the check waits until it
    // is idle.
    if (hasReplied || busy || !baseline || send.phase !== 'confirmed') return;
    // selectedMessages belongs to the chat that is open now, which may not be the chat of the
    // call.
    if (selection?.threadId !== target.threadId) return;
    if (findNewBotReply(selectedMessages, baseline)) store.set({ hasReplied: true });
  }

  async function deliver(text: string): Promise<void> {
    const sendId = getSendId(text);
    sending.add(sendId);
    store.set({ send: { phase: 'sending', text } });
    try {
      const { message } = await sendPhrase(engine, target, text, sendId);
      if (baseline) baseline = adjustSentAt(baseline, message);
      confirmed.add(sendId);
      store.set({ send: { phase: 'confirmed', text } });
      // The reply may have arrived before the send was confirmed. The earlier checks skipped it,
      // and no further engine change is certain to follow.
      checkReply();
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      store.set({ send: { phase: 'error', text, message } });
    } finally {
      // Runs after a failure too; otherwise the phrase would count as in progress for good and
      // send would ignore it.
      sending.delete(sendId);
    }
  }

  /** A voice agent sends phrases to the bot too. */
  function isConfirmed(phrase: string): boolean {
    if (confirmed.has(getSendId(phrase))) return true;
    const messages = engine.get().threadsSeq70[target.threadId] ?? [];
    return hasSpokenMessage(messages, phrase, getCallStore(engine).get().startedAt);
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    isConfirmed,
    async send(phrase: string): Promise<void> {
      const text = normalizePhrase(phrase);
      const sendId = getSendId(text);
      if (!text || isConfirmed(text) || sending.has(sendId)) return;
      // Taken before the request, so that a reply that arrives during it is not among the known
      // messages.
      baseline = createReplyBaseline(engine);
      store.set({ hasReplied: false });
      await deliver(text);
    },
    // Keeps the text and the baseline of the failed attempt, hence also the send id. Does nothing
    // in other phases.
    async retry(): Promise<void> {
      const { send } = store.get();
      if (send.phase === 'error') await deliver(send.text);
    },
    /** Checks for replies until the returned function is called. */
    watchReplies: () => engine.subscribe(checkReply),
  };
}
