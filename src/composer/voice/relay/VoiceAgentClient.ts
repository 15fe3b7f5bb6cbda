import { EngineError } from '../../../engine/errors';
import { asRecord, isRecord, type RawRecord } from '../../../engine/records/coerce';
import { translate } from '../../../i18n/translate';
import { toBase64 } from '../../speech/audioFile';
import {
  browserDeps,
  type VoiceAgentDeps,
  type VoiceAgentOptions,
  type VoiceAgentSession,
} from './agent';
import type { PcmAudioIo } from './PcmAudioIo';
import { base64ToBytes } from './pcm';

/** An agent that has not answered by then will not. */
const ANSWER_WITHIN = 20_000;

/** Frames come as text or as its bytes. What is no JSON object is passed over. */
function readFrame(data: unknown): RawRecord | null {
  try {
    const frame = JSON.parse(
      data instanceof ArrayBuffer ? new TextDecoder().decode(data) : `${data}`,
    );
    return isRecord(frame) ? frame : null;
  } catch {
    return null;
  }
}

/** What all voice agents share: a line, the microphone, a voice, and messages that wait for it. */
export abstract class VoiceAgentClient implements VoiceAgentSession {
  protected audio: PcmAudioIo | null = null;
  /** The microphone runs and the start is over. */
  protected isReady = false;
  protected isEnded = false;
  protected isMuted = false;
  protected isSpeaking = false;
  /** How many phrases the user has finished. */
  protected phrases = 0;
  private socket: WebSocket | null = null;
  private answerTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly outbox: RawRecord[] = [];
  private settleStart: { resolve(): void; reject(error: unknown): void } | null = null;

  /** How the agent is called in what the user reads, and in the codes of its failures. */
  protected abstract readonly name: string;

  constructor(
    protected readonly options: VoiceAgentOptions,
    protected readonly deps: VoiceAgentDeps = browserDeps,
  ) {}

  protected abstract connect(): void;
  protected abstract read(message: RawRecord): void;
  /** The line has closed and nobody here wanted it. */
  protected abstract lost(code: number): void;
  protected abstract soundMessage(chunk: string): RawRecord;
  /** A turn of the user waits until the agent has finished speaking. */
  protected abstract isTurn(message: RawRecord): boolean;
  protected abstract canSend(): boolean;
  /** All that was queued has been heard. */
  protected abstract whenIdle(): void;
  abstract sendUserMessage(text: string, how: { audio: boolean }): void;

  async start(): Promise<this> {
    await new Promise<void>((resolve, reject) => {
      this.settleStart = { resolve, reject };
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
    this.shut();
    this.settleStart?.resolve();
  }

  protected open(address: string, greeting: RawRecord): void {
    const socket = this.deps.openSocket(address);
    socket.binaryType = 'arraybuffer';
    this.socket = socket;
    const lose = (code: number) => {
      if (socket !== this.socket) return;
      this.socket = null;
      clearTimeout(this.answerTimer);
      this.lost(code);
    };
    this.answerTimer = setTimeout(() => {
      socket.close();
      lose(1006);
    }, ANSWER_WITHIN);
    socket.onopen = () => socket.send(JSON.stringify(greeting));
    socket.onclose = ({ code }) => lose(code);
    socket.onmessage = ({ data }) => {
      const message = socket === this.socket && readFrame(data);
      if (message) this.read(message);
    };
  }

  /** The agent has answered the greeting. */
  protected noteAnswer(): void {
    clearTimeout(this.answerTimer);
  }

  protected async startSound(playbackRate: number): Promise<void> {
    try {
      this.audio = this.deps.audio(playbackRate);
      this.audio.onIdle = () => this.whenIdle();
      await this.audio.startMic((chunk) => {
        if (this.isReady && !this.isMuted && this.canSend()) {
          this.sendNow(this.soundMessage(toBase64(chunk)));
        }
      });
    } catch (error) {
      this.failStart(error);
      return;
    }
    if (this.isEnded) return;
    this.isReady = true;
    this.options.callbacks.onConnect({ sessionId: this.options.sessionToken.session_id });
    this.settleStart?.resolve();
    this.flush();
  }

  protected failStart(error: unknown): void {
    this.shut();
    this.settleStart?.reject(error);
  }

  /** The line has closed before anybody could speak. */
  protected failEarly(code: number | string): void {
    const name = this.name;
    const text = translate('{value0} закрыл звонок до его начала.', { value0: name });
    this.failStart(new EngineError(text, 502, `${name.toLowerCase()}_${code}`));
  }

  protected endBecause(reason: string): void {
    this.shut();
    this.options.callbacks.onDisconnect({ reason });
  }

  protected post(message: RawRecord): void {
    if (this.isEnded) return;
    this.outbox.push(message);
    this.flush();
  }

  /** How a message goes out that may have waited for long. */
  protected renew(message: RawRecord): RawRecord {
    return message;
  }

  protected flush(): void {
    while (this.outbox[0] && this.canSend() && this.isOpen()) {
      const message = this.renew(this.outbox[0]);
      if (this.isSpeaking && this.isTurn(message)) return;
      this.outbox.shift();
      this.sendNow(message);
    }
  }

  protected sendNow(message: RawRecord): void {
    if (this.isOpen()) this.socket?.send(JSON.stringify(message));
  }

  protected speak(sound: string): void {
    this.audio?.play(base64ToBytes(sound));
    if (this.isSpeaking) return;
    this.isSpeaking = true;
    this.options.callbacks.onModeChange('speaking');
  }

  protected fallSilent(): void {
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

  protected shut(): void {
    this.isEnded = true;
    clearTimeout(this.answerTimer);
    const { socket } = this;
    this.socket = null;
    socket?.close(1000);
    this.audio?.close();
  }

  private isOpen(): boolean {
    return this.socket?.readyState === WebSocket.OPEN;
  }
}
