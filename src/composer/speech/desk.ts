import { createStore, type Store } from '../../engine/store';
import type { TextValues } from '../../i18n/translate';
import { cleanDictatedText } from './cleanDictatedText';
import { dictationLanguage } from './languages';
import type { EndReason } from './micWatch';
import type { Listener } from './sttStatus';

/** The message that is being written. It outlasts the control. */
export interface DictatedMessage {
  read(): string;
  /** Neither text nor files. */
  isEmpty(): boolean;
  /** Another object each time a message of the thread goes out. */
  lastSent(): object | null;
  write(text: string): void;
  /** Puts a text behind what is written by then. */
  append(text: string): void;
  attach(file: File): void;
  subscribe(listener: () => void): () => void;
}

/** A sentence for the user, translated when it is shown. */
export interface Note {
  text: string;
  values?: TextValues;
}

export interface DictationState {
  phase: 'idle' | 'recording' | 'transcribing' | 'error';
  note: Note | null;
  failure: 'server' | 'prepare' | 'not-configured' | 'timeout' | 'network' | null;
  startedAt: number;
  /** Text appears while the user speaks. */
  isLive: boolean;
  listener: Listener;
  /** What was recorded, to be sent as it is. */
  audio: File | null;
  retry: { isLive: boolean; run(attempt: AbortSignal): void } | null;
}

/** What listens now. */
export interface Run {
  /** Ends the recording and turns it into text. */
  finish(reason?: EndReason): void;
  /** The page goes to the background. */
  hide(): void;
  /** The browser hears by itself, and no sound could wait for its person. */
  keepsNoSound?: true;
  /** Takes back what already stands in the message. */
  undo?(): void;
  /** Hears the recording once more, where that is no matter of adding its text. */
  retry?: DictationState['retry'];
}

const nothing: DictationState = {
  phase: 'idle',
  note: null,
  failure: null,
  startedAt: 0,
  isLive: false,
  listener: undefined,
  audio: null,
  retry: null,
};

const extensionOf = (type: string): string => {
  if (type.includes('wav')) return 'wav';
  if (type.includes('ogg')) return 'ogg';
  return type.includes('mp4') ? 'm4a' : 'webm';
};

export const DONE = 'Готово. Проверьте текст перед отправкой.';
export const NOTHING_HEARD = 'Речь не распознана. Попробуйте ещё раз или выберите другой язык.';
export const NO_MICROPHONE =
  'Микрофон недоступен. Разрешите запись в настройках системы или прикрепите аудиофайл.';

const endings: Record<EndReason, string> = {
  limit: DONE,
  unplugged: 'Микрофон отключился. Всё, что сказано до этого, — в поле.',
};

/** What every way of listening works with: the message, and what the user is told. */
export class Desk {
  readonly state: Store<DictationState> = createStore(nothing);
  run: Run | null = null;

  constructor(readonly message: DictatedMessage) {}

  get language(): string {
    return dictationLanguage.get();
  }

  clear(): void {
    this.run = null;
    this.state.set(nothing);
  }

  listen(run: Run, told: Partial<DictationState> = {}): void {
    this.run = run;
    const { audio } = this.state.get();
    this.state.set({ ...nothing, audio, phase: 'recording', startedAt: Date.now(), ...told });
  }

  work(text: string): void {
    this.state.set({ phase: 'transcribing', note: { text }, failure: null, retry: null });
  }

  /** Keeps a recording, so that a failure costs nobody's words. */
  keep(recording: Blob): void {
    const { type } = recording;
    const name = `dictation-${Date.now()}.${extensionOf(type)}`;
    this.state.set({ audio: new File([recording], name, { type: type || 'audio/webm' }) });
  }

  clean = (text: string): string => cleanDictatedText(text, this.language);

  insert(text: string, note: string): void {
    this.message.append(this.clean(text));
    this.rest(note);
  }

  rest(text?: string): void {
    this.run = null;
    this.state.set({ phase: 'idle', note: text ? { text } : null, isLive: false, retry: null });
  }

  finished = (reason: EndReason | undefined): string => (reason ? endings[reason] : DONE);

  fail(note: Note, told: Partial<DictationState> = {}): void {
    this.run = null;
    this.state.set({ phase: 'error', isLive: false, failure: null, retry: null, ...told, note });
  }

  attachAudio(): void {
    const { audio } = this.state.get();
    if (!audio) return;
    this.message.attach(audio);
    this.rest('Аудио прикреплено. Проверьте его и отправьте вместе с сообщением.');
  }
}
