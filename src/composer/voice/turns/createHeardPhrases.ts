/*
 * Sends each phrase under an id made from the call and its words, and publishes the progress
 * through a store. Before a new phrase goes out, the state of the chat is marked; once the phrase
 * is confirmed, a bot message that is new against that mark sets hasReplied. Answers are looked
 * for right after the confirmation and, while follow() is active, on engine changes.
 */
import { engineErrorText } from '../../../engine/errorTexts';
import { createStore } from '../../../engine/store';
import type { EngineState } from '../../../shell/engineState/types';
import type { CallTarget } from '../callTypes';
import { dateMark, findNewBotReply, markReply, type ReplyMark } from './botReply';
import { sendPhrase } from './sendPhrase';
import { normalizePhrase, voiceCallId } from './voiceCallId';

/** What became of the phrase that was sent last. */
export type PhraseSending =
  | { phase: 'idle' }
  | { phase: 'sending' | 'confirmed'; text: string }
  | { phase: 'error'; text: string; message: string };

/** Sends phrases of a live call to the chat, each of them once, and notices the bot's answer. */
export function createHeardPhrases(engine: EngineState, target: CallTarget) {
  const store = createStore<{ send: PhraseSending; hasReplied: boolean }>({
    send: { phase: 'idle' },
    hasReplied: false,
  });
  const underWay = new Set<string>();
  const confirmed = new Set<string>();
  let mark: ReplyMark | null = null;

  const idOf = (phrase: string) => voiceCallId(target.callId, phrase);

  function look(): void {
    const { selection, busy, selectedMessages } = engine.get();
    const { send, hasReplied } = store.get();
    // Once set, hasReplied stays until send() clears it for the next phrase. While the bot is busy
    // nothing counts as its answer yet.
    if (hasReplied || busy || !mark || send.phase !== 'confirmed') return;
    if (selection?.threadId !== target.threadId) return;
    if (findNewBotReply(selectedMessages, mark)) store.set({ hasReplied: true });
  }

  async function deliver(text: string): Promise<void> {
    const sendId = idOf(text);
    underWay.add(sendId);
    store.set({ send: { phase: 'sending', text } });
    try {
      const { message } = await sendPhrase(engine, target, text, sendId);
      if (mark) mark = dateMark(mark, message);
      confirmed.add(sendId);
      store.set({ send: { phase: 'confirmed', text } });
      // An answer that came before the confirmation was passed over by the phase check, and no
      // further engine change may follow to bring it up.
      look();
    } catch (error) {
      store.set({ send: { phase: 'error', text, message: engineErrorText(error) } });
    } finally {
      underWay.delete(sendId);
    }
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    isConfirmed: (phrase: string) => confirmed.has(idOf(phrase)),
    async send(phrase: string): Promise<void> {
      const text = normalizePhrase(phrase);
      const sendId = idOf(text);
      // The id ignores case and spacing, so "Open  it" after "open it" is dropped as a duplicate.
      // A phrase that failed is in neither set and may be sent again.
      if (!text || confirmed.has(sendId) || underWay.has(sendId)) return;
      mark = markReply(engine);
      store.set({ hasReplied: false });
      await deliver(text);
    },
    async retry(): Promise<void> {
      const { send } = store.get();
      // Goes past send(), so the mark from before the first attempt stays in force, and the same
      // text gives the same send id.
      if (send.phase === 'error') await deliver(send.text);
    },
    /** Notices answers until the returned function is called. */
    follow: () => engine.subscribe(look),
  };
}
