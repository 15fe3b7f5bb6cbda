import { createStore } from '../../../engine/store';
import { describeCallError } from './CallError';
import type { ListenOptions, Phrase } from './listenOptions';
import type { Voice } from './speakText';

export type TurnsPhase =
  'idle' | 'listening' | 'transcribing' | 'sending' | 'working' | 'speaking' | 'error';

export interface TurnsState {
  phase: TurnsPhase;
  /** The text of the user's phrase. It is kept until the next phrase starts. */
  heard: string;
  /** The number of phrases that were sent to the chat. */
  turns: number;
  serviceName: string | undefined;
  voice: Voice | null;
  isMuted: boolean;
  /** The bot is still working on the previous phrase. */
  isReplyLate: boolean;
  problem: {
    text: string;
    needsService: boolean;
    /** The phrase is kept for a retry. */
    isKept: boolean;
  } | null;
}

export interface TurnsCallConnection {
  listen(options: ListenOptions): Promise<Phrase | null>;
  send(text: string, turn: number): Promise<void>;
  waitForReply(signal: AbortSignal): Promise<{ text: string } | 'late' | null>;
  speak(text: string, signal: AbortSignal, onVoice: (voice: Voice) => void): Promise<void>;
  /** Saves text that was not sent when the call ends. */
  insertIntoDraft(text: string): void;
  /** Saves a phrase that was not transcribed when the call ends. */
  attachToDraft(recording: Blob): void;
}

const initialState: TurnsState = {
  phase: 'idle',
  heard: '',
  turns: 0,
  serviceName: undefined,
  voice: null,
  isMuted: false,
  isReplyLate: false,
  problem: null,
};

export type TurnsCall = ReturnType<typeof createTurnsCall>;

/**
 * Manages a turns call. It records a phrase, sends it to the chat, reads the reply aloud, and
 * starts again.
 */
export function createTurnsCall(connection: TurnsCallConnection) {
  const store = createStore(initialState);
  let call = new AbortController();
  let phraseEnd = new AbortController();
  let speech = new AbortController();
  let resolveError: (again: boolean) => void = () => {};
  /** The recording of the current phrase, until its text is known. */
  let untranscribed: Blob | undefined;

  async function runTurns(signal: AbortSignal): Promise<void> {
    const set = (change: Partial<TurnsState>) => {
      if (!signal.aborted) store.set(change);
    };

    /**
     * Repeats a step until it succeeds, so that no phrase is lost. Resolves to null if the user
     * gives up.
     */
    async function runWithRetry<Result>(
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
          const shouldRetry = await new Promise<boolean>((resolve) => {
            resolveError = resolve;
            set({ phase: 'error', problem: { ...describeCallError(error), isKept } });
          });
          set({ phase: 'idle', problem: null });
          if (!shouldRetry) return null;
        }
      }
    }

    const listen = () => {
      phraseEnd = new AbortController();
      set({ heard: '' });
      return connection.listen({
        signal,
        phraseEndSignal: phraseEnd.signal,
        // "none" means that no voice can read the replies aloud. It is kept, so that the note
        // about this stays visible.
        onStart: (serviceName) =>
          store.get().voice === 'none'
            ? set({ phase: 'listening', serviceName })
            : set({ phase: 'listening', voice: null, serviceName }),
        onTranscript: (heard) => set({ heard }),
      });
    };

    async function speak(text: string): Promise<void> {
      speech = new AbortController();
      set({ phase: 'speaking' });
      await connection.speak(text, speech.signal, (voice) => set({ voice })).catch(() => {});
    }

    for (;;) {
      const phrase = await runWithRetry(listen, false);
      if (!phrase) continue;
      const transcribe = () => {
        set({ phase: 'transcribing', isReplyLate: false });
        return phrase.transcribe(signal);
      };
      untranscribed = phrase.recording;
      const text = (await runWithRetry(transcribe, true))?.trim();
      untranscribed = undefined;
      if (!text) continue;
      const turn = store.get().turns + 1;
      const send = async () => {
        set({ phase: 'sending', heard: text, turns: turn });
        try {
          await connection.send(text, turn);
        } catch (error) {
          if (signal.aborted) connection.insertIntoDraft(text);
          throw error;
        }
        return true;
      };
      if (!(await runWithRetry(send, true))) continue;
      set({ phase: 'working' });
      const reply = await connection.waitForReply(signal);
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
      runTurns(signal).catch((error) => {
        if (!signal.aborted) throw error;
      });
    },
    /** Ends the phrase without waiting for silence. */
    sendNow: () => phraseEnd.abort(),
    interrupt,
    toggleVoice(): void {
      const isMuted = !store.get().isMuted;
      store.set({ isMuted });
      if (isMuted) interrupt();
    },
    retry: () => resolveError(true),
    /** Discards the failed phrase and listens again. */
    discardPhrase: () => resolveError(false),
    stop(): void {
      const { phase, heard } = store.get();
      call.abort();
      interrupt();
      if (untranscribed) connection.attachToDraft(untranscribed);
      else if (phase === 'error' && heard) connection.insertIntoDraft(heard);
      untranscribed = undefined;
      store.set(initialState);
    },
  };
}
