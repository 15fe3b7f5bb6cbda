import { WebSocket } from 'ws';
import { toSpokenText } from '../models/voices/spokenText';
import type { LiveService } from './liveService';

interface Listener {
  /** Nobody has said anything for as long as the user has set. */
  onSilence: () => void;
  /** The service has ended the call, or lost the page. */
  onOver: () => void;
  idleMs: number;
}

/** How a socket tells that nobody has closed it. */
const TORN = 1006;
const SIGNS_OF_LIFE = /^(input_audio_buffer\.speech_|response\.(created|done)$)/;

/**
 * The engine's own line into a call: the page and the service speak with each other, and this only
 * listens beside them and now and then asks for a sentence.
 */
export class LiveLine {
  private readonly socket: WebSocket;
  private silence: NodeJS.Timeout | undefined;
  private isSpeaking = false;
  private readonly waiting: string[] = [];

  constructor(
    service: LiveService,
    remoteId: string,
    private readonly listener: Listener,
  ) {
    const url = `${service.url.replace(/^http/, 'ws')}?call_id=${encodeURIComponent(remoteId)}`;
    this.socket = new WebSocket(url, { headers: service.headers, lookup: service.lookup });
    let hasOpened = false;
    this.socket.on('open', () => {
      hasOpened = true;
      this.hearLife();
      this.sayNext();
    });
    this.socket.on('message', (data) => this.hear(String(data)));
    // A service without such a line still holds the call.
    this.socket.on('error', () => {});
    this.socket.on('close', (code) => {
      clearTimeout(this.silence);
      // A line that tears says nothing of the call, which runs without the engine.
      if (hasOpened && code !== TORN) listener.onOver();
    });
  }

  /** Reads a text out as soon as the voice is free. */
  say(markdown: string): void {
    const text = toSpokenText(markdown);
    if (!text) return;
    this.waiting.push(text);
    this.sayNext();
  }

  close(): void {
    this.socket.removeAllListeners('close');
    clearTimeout(this.silence);
    this.socket.terminate();
  }

  private hear(data: string): void {
    let type: unknown;
    try {
      type = JSON.parse(data).type;
    } catch {
      return;
    }
    if (typeof type !== 'string' || !SIGNS_OF_LIFE.test(type)) return;
    this.hearLife();
    if (type === 'response.created') this.isSpeaking = true;
    if (type !== 'response.done') return;
    this.isSpeaking = false;
    this.sayNext();
  }

  private hearLife(): void {
    clearTimeout(this.silence);
    this.silence = setTimeout(this.listener.onSilence, this.listener.idleMs).unref();
  }

  private sayNext(): void {
    if (this.isSpeaking || this.socket.readyState !== WebSocket.OPEN) return;
    const text = this.waiting.shift();
    if (text === undefined) return;
    this.isSpeaking = true;
    const instructions = `Read this answer out, word for word, and add nothing:\n\n${text}`;
    this.socket.send(JSON.stringify({ type: 'response.create', response: { instructions } }));
  }
}
