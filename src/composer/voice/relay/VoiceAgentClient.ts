import { EngineError } from '../../../engine/errors';
import { asRecord, isRecord, type RawRecord } from '../../../engine/records/coerce';
import { translate } from '../../../i18n/translate';
import { toBase64 } from '../../speech/audioFile';
import { micDisconnectedText } from '../callErrors';
import type { PcmAudioIo } from './PcmAudioIo';
import { base64ToBytes } from './pcm';
import {
  browserDeps,
  type VoiceAgentDeps,
  type VoiceAgentOptions,
  type VoiceAgentSession,
} from './voiceAgent';

/** The connection fails if the agent has not answered the setup message within this time. */
const CONNECT_TIMEOUT_MS = 20_000;

/**
 * Parses a WebSocket message, which arrives as text or as bytes. Returns null if it is not a JSON
 * object.
 */
function parseFrame(data: unknown): RawRecord | null {
  try {
    const frame = JSON.parse(
      data instanceof ArrayBuffer ? new TextDecoder().decode(data) : `${data}`,
    );
    return isRecord(frame) ? frame : null;
  } catch {
    return null;
  }
}

/**
 * The common part of all voice agent clients: the connection, the audio and the queue of outgoing
 * messages.
 */
export abstract class VoiceAgentClient implements VoiceAgentSession {
  protected audio: PcmAudioIo | null = null;
  /** The microphone is running and the call has started. */
  protected isReady = false;
  protected isEnded = false;
  protected isMuted = false;
  protected isSpeaking = false;
  /** The number of phrases that the user has finished. */
  protected phraseCount = 0;
  private socket: WebSocket | null = null;
  private connectTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly outbox: RawRecord[] = [];
  private startPromise: { resolve(): void; reject(error: unknown): void } | null = null;

  /** The name of the service in texts for the user and in error codes. */
  protected abstract readonly name: string;

  constructor(
    protected readonly options: VoiceAgentOptions,
    protected readonly deps: VoiceAgentDeps = browserDeps,
  ) {}

  protected abstract connect(): void;
  protected abstract handleMessage(message: RawRecord): void;
  /** Called when the connection closes unexpectedly. */
  protected abstract onConnectionLost(code: number): void;
  protected abstract createAudioMessage(chunk: string): RawRecord;
  /**
   * Returns true for messages that the agent treats as a phrase of the user. They must wait until
   * the agent has finished speaking.
   */
  protected abstract isUserTurn(message: RawRecord): boolean;
  protected abstract canSend(): boolean;
  protected abstract onPlaybackIdle(): void;
  abstract sendUserMessage(text: string, how: { audio: boolean }): void;

  async start(): Promise<this> {
    await new Promise<void>((resolve, reject) => {
      this.startPromise = { resolve, reject };
      this.connect();
    });
    return this;
  }

  setMicMuted(isMuted: boolean): void {
    if (this.isMuted && !isMuted) this.audio?.dropMic();
    this.isMuted = isMuted;
  }

  end(): void {
    if (this.isEnded) return;
    this.closeConnection();
    this.startPromise?.resolve();
  }

  protected openConnection(address: string, setupMessage: RawRecord): void {
    const socket = this.deps.openSocket(address);
    socket.binaryType = 'arraybuffer';
    this.socket = socket;
    const handleClose = (code: number) => {
      if (socket !== this.socket) return;
      this.socket = null;
      clearTimeout(this.connectTimer);
      this.onConnectionLost(code);
    };
    this.connectTimer = setTimeout(() => {
      socket.close();
      handleClose(1006);
    }, CONNECT_TIMEOUT_MS);
    socket.onopen = () => socket.send(JSON.stringify(setupMessage));
    socket.onclose = ({ code }) => handleClose(code);
    socket.onmessage = ({ data }) => {
      const message = socket === this.socket && parseFrame(data);
      if (message) this.handleMessage(message);
    };
  }

  /** Called when the agent has answered the setup message. */
  protected confirmConnection(): void {
    clearTimeout(this.connectTimer);
  }

  protected async startAudio(playbackRate: number): Promise<void> {
    try {
      this.audio = this.deps.audio(playbackRate);
      this.audio.onIdle = () => this.onPlaybackIdle();
      this.audio.onMicDisconnect = () => this.options.callbacks.onNotice?.(micDisconnectedText());
      await this.audio.startMic((chunk) => {
        if (this.isReady && !this.isMuted && this.canSend()) {
          this.sendNow(this.createAudioMessage(toBase64(chunk)));
        }
      });
    } catch (error) {
      this.failStart(error);
      return;
    }
    if (this.isEnded) return;
    this.isReady = true;
    this.options.callbacks.onConnect({ sessionId: this.options.sessionToken.session_id });
    this.startPromise?.resolve();
    this.flush();
  }

  protected failStart(error: unknown): void {
    this.closeConnection();
    this.startPromise?.reject(error);
  }

  /** Rejects the start of a call whose connection has closed too early. */
  protected failBeforeStart(code: number | string): void {
    const name = this.name;
    const text = translate('{value0} закрыл звонок до его начала.', { value0: name });
    this.failStart(new EngineError(text, 502, `${name.toLowerCase()}_${code}`));
  }

  protected endWithReason(reason: string): void {
    this.closeConnection();
    this.options.callbacks.onDisconnect({ reason });
  }

  protected post(message: RawRecord): void {
    if (this.isEnded) return;
    this.outbox.push(message);
    this.flush();
  }

  /** Lets a subclass replace a queued message that is outdated when it is sent. */
  protected prepareMessage(message: RawRecord): RawRecord {
    return message;
  }

  protected flush(): void {
    while (this.outbox[0] && this.canSend() && this.isSocketOpen()) {
      const message = this.prepareMessage(this.outbox[0]);
      if (this.isSpeaking && this.isUserTurn(message)) return;
      this.outbox.shift();
      this.sendNow(message);
    }
  }

  protected sendNow(message: RawRecord): void {
    if (this.isSocketOpen()) this.socket?.send(JSON.stringify(message));
  }

  protected playSpeech(sound: string): void {
    this.audio?.play(base64ToBytes(sound));
    if (this.isSpeaking) return;
    this.isSpeaking = true;
    this.options.callbacks.onModeChange('speaking');
  }

  protected finishSpeaking(): void {
    if (!this.isSpeaking) return;
    this.isSpeaking = false;
    this.options.callbacks.onModeChange('listening');
    this.flush();
  }

  protected async runTool(name: string, input: unknown, callId: string) {
    const { clientTools } = this.options;
    const tool = Object.hasOwn(clientTools, name) ? clientTools[name] : undefined;
    return tool
      ? { result: await tool(asRecord(input), { callId }), isError: false }
      : { result: `There is no tool named ${name}.`, isError: true };
  }

  protected closeConnection(): void {
    this.isEnded = true;
    clearTimeout(this.connectTimer);
    const { socket } = this;
    this.socket = null;
    socket?.close(1000);
    this.audio?.close();
  }

  private isSocketOpen(): boolean {
    return this.socket?.readyState === WebSocket.OPEN;
  }
}
