import { WebSocket } from 'ws';
import { trackSpeech } from '../../../src/engine/trackSpeech';
import { asFields, type Fields } from '../../base/http/input';
import { toSpokenText } from '../models/textToSpeech/spokenText';
import { MAX_TEXT_BYTES } from '../responseLimit';
import type { LiveService } from './liveService';

interface CallListener {
  /** Called after a silence of `idleMs`, which the user has set. */
  onSilence: () => void;
  /** Called when the service has ended the call or lost the page. */
  onEnd: () => void;
  onEvent: (event: Fields) => void;
  idleMs: number;
}

/** The code for a WebSocket that broke without being closed. */
const ABNORMAL_CLOSURE = 1006;
const ACTIVITY_EVENTS =
  /^(input_audio_buffer\.speech_|output_audio_buffer\.|response\.(created|done)$)/;

/**
 * The engine's WebSocket to a call. The sound travels directly between the page and the service.
 * The engine only follows the events, and requests texts to be read aloud.
 */
export class LiveCallSocket {
  private readonly socket: WebSocket;
  private silenceTimer: NodeJS.Timeout | undefined;
  private readonly speaking = new Set<string>();
  /** The service is generating an answer. Its sound may play for longer. */
  private isSpeaking = false;
  private readonly queue: string[] = [];

  constructor(
    service: LiveService,
    remoteId: string,
    private readonly listener: CallListener,
  ) {
    const url = `${service.url.replace(/^http/, 'ws')}?call_id=${encodeURIComponent(remoteId)}`;
    const { headers, lookup } = service;
    this.socket = new WebSocket(url, { headers, lookup, maxPayload: MAX_TEXT_BYTES });
    let hasOpened = false;
    this.socket.on('open', () => {
      hasOpened = true;
      this.restartSilenceTimer();
      this.readNext();
    });
    this.socket.on('message', (data) => this.handleEvent(String(data)));
    // A service without this WebSocket can still run the call.
    this.socket.on('error', () => {});
    this.socket.on('close', (code) => {
      clearTimeout(this.silenceTimer);
      // A broken WebSocket does not end the call, which runs without the engine.
      if (hasOpened && code !== ABNORMAL_CLOSURE) listener.onEnd();
    });
  }

  /** Reads a text aloud as soon as the voice has finished speaking. */
  readAloud(markdown: string): void {
    const text = toSpokenText(markdown);
    if (!text) return;
    this.queue.push(text);
    this.readNext();
  }

  close(): void {
    this.socket.removeAllListeners('close');
    clearTimeout(this.silenceTimer);
    this.socket.terminate();
  }

  private handleEvent(data: string): void {
    let event: Fields;
    try {
      event = asFields(JSON.parse(data));
    } catch {
      return;
    }
    this.listener.onEvent(event);
    const { type } = event;
    if (typeof type !== 'string' || !ACTIVITY_EVENTS.test(type)) return;
    trackSpeech(this.speaking, type);
    this.restartSilenceTimer();
    if (type === 'response.created') this.isSpeaking = true;
    if (type !== 'response.done') return;
    this.isSpeaking = false;
    this.readNext();
  }

  private restartSilenceTimer(): void {
    clearTimeout(this.silenceTimer);
    this.silenceTimer = setTimeout(() => {
      if (this.speaking.size > 0) this.restartSilenceTimer();
      else this.listener.onSilence();
    }, this.listener.idleMs).unref();
  }

  private readNext(): void {
    if (this.isSpeaking || this.socket.readyState !== WebSocket.OPEN) return;
    const text = this.queue.shift();
    if (text === undefined) return;
    this.isSpeaking = true;
    const instructions = `Read this answer out, word for word, and add nothing:\n\n${text}`;
    this.socket.send(JSON.stringify({ type: 'response.create', response: { instructions } }));
  }
}
