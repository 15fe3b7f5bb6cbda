import { createStore, type Store } from '../../engine/store';
import type { TextValues } from '../../i18n/translate';
import { toAttachableFile } from './audioFile';
import { cleanDictatedText } from './cleanDictatedText';
import { dictationLanguage } from './languages';
import type { SttServiceName } from './sttService';
import type { EndReason } from './watchRecording';

/** The draft that receives the dictated text. It outlives the dictation control. */
export interface DictatedMessage {
  read(): string;
  /** True if the draft has neither text nor attachments. */
  isEmpty(): boolean;
  /**
   * Returns the last message that was sent in the thread. The object is a new one after each
   * message, so a dictation notices that its text has been sent.
   */
  lastSent(): object | null;
  write(text: string): void;
  /** Appends a text to the current draft. */
  append(text: string): void;
  attach(file: File): void;
  subscribe(listener: () => void): () => void;
}

/** A text for the user. It is translated when it is displayed. */
export interface DictationNote {
  text: string;
  values?: TextValues;
}

export interface DictationState {
  phase: 'idle' | 'recording' | 'transcribing' | 'error';
  note: DictationNote | null;
  failure: 'server' | 'prepare' | 'not-configured' | 'cap-reached' | 'timeout' | 'network' | null;
  startedAt: number;
  /** Text appears while the user speaks. */
  isLive: boolean;
  serviceName: SttServiceName;
  /** The recording, which can be attached to the message. */
  audio: File | null;
  retry: { isLive: boolean; run(attempt: AbortSignal): void } | null;
}

/** The running recording or recognition. */
export interface ActiveRecording {
  /** Stops the recording and transcribes it. */
  finish(reason?: EndReason): void;
  /** Called when the page is hidden. */
  hide(): void;
  /** The browser recognises the speech itself, so there is no recording to save. */
  hasNoAudio?: true;
  /** Removes the text that is already in the draft. */
  undo?(): void;
  /** Transcribes the recording again. Only needed if that does more than append the text. */
  retry?: DictationState['retry'];
}

const initialState: DictationState = {
  phase: 'idle',
  note: null,
  failure: null,
  startedAt: 0,
  isLive: false,
  serviceName: undefined,
  audio: null,
  retry: null,
};

export const DONE = 'Готово. Проверьте текст перед отправкой.';
export const NOTHING_HEARD = 'Речь не распознана. Попробуйте ещё раз или выберите другой язык.';
export const NO_MICROPHONE =
  'Микрофон недоступен. Разрешите запись в настройках системы или прикрепите аудиофайл.';

const endTexts: Record<EndReason, string> = {
  limit: DONE,
  unplugged: 'Микрофон отключился. Всё, что сказано до этого, — в поле.',
};

/** The state of one dictation, which all ways of speech recognition share. */
export class DictationSession {
  readonly state: Store<DictationState> = createStore(initialState);
  recording: ActiveRecording | null = null;

  constructor(readonly message: DictatedMessage) {}

  get language(): string {
    return dictationLanguage.get();
  }

  clear(): void {
    this.recording = null;
    this.state.set(initialState);
  }

  startRecording(recording: ActiveRecording, changes: Partial<DictationState> = {}): void {
    this.recording = recording;
    const { audio } = this.state.get();
    this.state.set({
      ...initialState,
      audio,
      phase: 'recording',
      startedAt: Date.now(),
      ...changes,
    });
  }

  showProgress(text: string): void {
    this.state.set({ phase: 'transcribing', note: { text }, failure: null, retry: null });
  }

  /** Saves the recording, so that it is not lost if the transcription fails. */
  saveRecording(recording: Blob): void {
    this.state.set({ audio: toAttachableFile(recording) });
  }

  clean = (text: string): string => cleanDictatedText(text, this.language);

  insert(text: string, note: string): void {
    this.message.append(this.clean(text));
    this.setIdle(note);
  }

  setIdle(text?: string): void {
    this.recording = null;
    this.state.set({ phase: 'idle', note: text ? { text } : null, isLive: false, retry: null });
  }

  getDoneText = (reason: EndReason | undefined): string => (reason ? endTexts[reason] : DONE);

  fail(note: DictationNote, changes: Partial<DictationState> = {}): void {
    this.recording = null;
    this.state.set({ phase: 'error', isLive: false, failure: null, retry: null, ...changes, note });
  }

  attachAudio(): void {
    const { audio } = this.state.get();
    if (!audio) return;
    this.message.attach(audio);
    this.setIdle('Аудио прикреплено. Проверьте его и отправьте вместе с сообщением.');
  }
}
