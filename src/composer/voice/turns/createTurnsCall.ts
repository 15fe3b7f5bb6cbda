import { createStore } from '../../../engine/store';
import { explainProblem } from './CallProblem';
import type { Hearing, Phrase } from './hearing';
import type { Voice } from './speakText';

export type TurnsPhase =
  'idle' | 'listening' | 'transcribing' | 'sending' | 'working' | 'speaking' | 'error';

export interface TurnsState {
  phase: TurnsPhase;
  /** What the user has said, from the first word to the bot's answer. */
  heard: string;
  /** The number of phrases that went to the chat. */
  turns: number;
  /** Who turns speech into words. */
  listener: string | undefined;
  voice: Voice | null;
  isMuted: boolean;
  /** The bot is still at work on the phrase before. */
  isReplyLate: boolean;
  problem: {
    text: string;
    needsService: boolean;
    /** What was said waits for another try. */
    isKept: boolean;
  } | null;
}

/** What a call does with the world around it. */
export interface CallLine {
  listen(hearing: Hearing): Promise<Phrase | null>;
  send(text: string, turn: number): Promise<void>;
  waitForReply(signal: AbortSignal): Promise<{ text: string } | 'late' | null>;
  speak(text: string, signal: AbortSignal, onVoice: (voice: Voice) => void): Promise<void>;
  /** Takes the words that the chat does not have when the call ends. */
  keep(text: string): void;
}

const nothing: TurnsState = {
  phase: 'idle',
  heard: '',
  turns: 0,
  listener: undefined,
  voice: null,
  isMuted: false,
  isReplyLate: false,
  problem: null,
};

export type TurnsCall = ReturnType<typeof createTurnsCall>;

/** A call phrase by phrase: it hears one, sends it to the chat, reads the answer aloud, and again. */
export function createTurnsCall(line: CallLine) {
  const store = createStore(nothing);
  let call = new AbortController();
  let phraseEnd = new AbortController();
  let speech = new AbortController();
  let decide: (again: boolean) => void = () => {};

  async function takeTurns(signal: AbortSignal): Promise<void> {
    const set = (change: Partial<TurnsState>) => {
      if (!signal.aborted) store.set(change);
    };

    /** Repeats a step until it succeeds, so that a failure costs nobody's words; null gives it up. */
    async function insist<Result>(
      step: () => Promise<Result>,
      isKept: boolean,
    ): Promise<Result | null> {
      for (;;) {
        try {
          const result = await step();
          signal.throwIfAborted();
          return result;
        } catch (error) {
          signal.throwIfAborted();
          const isAgain = await new Promise<boolean>((resolve) => {
            decide = resolve;
            set({ phase: 'error', problem: { ...explainProblem(error), isKept } });
          });
          set({ phase: 'idle', problem: null });
          if (!isAgain) return null;
        }
      }
    }

    const hear = () => {
      phraseEnd = new AbortController();
      set({ heard: '' });
      return line.listen({
        signal,
        enough: phraseEnd.signal,
        // That there is no voice is still true, and explains the silence.
        onOpen: (listener) =>
          store.get().voice === 'none'
            ? set({ phase: 'listening', listener })
            : set({ phase: 'listening', voice: null, listener }),
        onWords: (heard) => set({ heard }),
      });
    };

    async function speak(text: string): Promise<void> {
      speech = new AbortController();
      set({ phase: 'speaking' });
      await line.speak(text, speech.signal, (voice) => set({ voice })).catch(() => {});
    }

    for (;;) {
      const phrase = await insist(hear, false);
      if (!phrase) continue;
      const read = () => {
        set({ phase: 'transcribing', isReplyLate: false });
        return phrase(signal);
      };
      const text = (await insist(read, true))?.trim();
      if (!text) continue;
      const turn = store.get().turns + 1;
      const send = async () => {
        set({ phase: 'sending', heard: text, turns: turn });
        try {
          await line.send(text, turn);
        } catch (error) {
          if (signal.aborted) line.keep(text);
          throw error;
        }
        return true;
      };
      if (!(await insist(send, true))) continue;
      set({ phase: 'working' });
      const reply = await line.waitForReply(signal);
      signal.throwIfAborted();
      set({ isReplyLate: reply === 'late' });
      if (reply && reply !== 'late' && !store.get().isMuted) await speak(reply.text);
      signal.throwIfAborted();
    }
  }

  const interrupt = () => speech.abort();

  return {
    get: store.get,
    subscribe: store.subscribe,

    start(): void {
      call = new AbortController();
      const { signal } = call;
      takeTurns(signal).catch((error) => {
        if (!signal.aborted) throw error;
      });
    },
    /** Ends the phrase without waiting for the pause after it. */
    sendNow: () => phraseEnd.abort(),
    interrupt,
    toggleVoice(): void {
      const isMuted = !store.get().isMuted;
      store.set({ isMuted });
      if (isMuted) interrupt();
    },
    /** Tries once more what has failed. */
    retry: () => decide(true),
    /** Leaves what has failed, and listens again. */
    drop: () => decide(false),
    stop(): void {
      const { phase, heard } = store.get();
      call.abort();
      interrupt();
      if (phase === 'error' && heard) line.keep(heard);
      store.set(nothing);
    },
  };
}
