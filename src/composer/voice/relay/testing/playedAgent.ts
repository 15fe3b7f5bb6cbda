/*
 * Stands in for the socket, the audio and the page around a voice agent client, so that a test can
 * play the service's part. The client gets options and deps; the sockets it opens are collected,
 * and the callbacks it calls are noted as arrays in one shared list. The test then drives the line
 * with open, tell and drop, and reads the list with takeTold.
 */
import { vi } from 'vitest';
import type { RawRecord } from '../../../../engine/records/coerce';
import type { VoiceAgentDeps, VoiceAgentOptions } from '../agent';
import type { PcmAudioIo } from '../PcmAudioIo';

/** The agent's end of a line. */
export class PlayedSocket {
  /**
   * Read from the global WebSocket when a socket is created, so the test environment has to
   * provide one.
   */
  readyState = WebSocket.CONNECTING as number;
  closedWith: number | undefined;
  readonly sent: RawRecord[] = [];
  onopen: (() => void) | null = null;
  onmessage: ((event: { data: unknown }) => void) | null = null;
  onclose: ((event: { code: number }) => void) | null = null;

  constructor(readonly address: string) {}

  open() {
    // The state changes before the handler runs, so a handler that checks it can send at once.
    this.readyState = WebSocket.OPEN;
    this.onopen?.();
  }
  send(text: string) {
    // Parsed here, so that tests compare objects. Text that is not valid JSON throws in the
    // sender.
    this.sent.push(JSON.parse(text));
  }
  /**
   * Closing from the client's side records the code but does not call onclose. A test that needs
   * the event uses drop.
   */
  close(code?: number) {
    this.readyState = WebSocket.CLOSED;
    this.closedWith = code;
  }
  tell(message: unknown) {
    // A string is delivered unchanged, which lets a test send text that is not JSON.
    this.onmessage?.({ data: typeof message === 'string' ? message : JSON.stringify(message) });
  }
  /**
   * 1006 is the standard code for a connection that was lost without a closing handshake.
   */
  drop(code = 1006) {
    this.readyState = WebSocket.CLOSED;
    this.onclose?.({ code });
  }
}

/** A voice agent without a service, a microphone or a loudspeaker. */
export function playAgent(token: RawRecord) {
  const sockets: PlayedSocket[] = [];
  const told: unknown[][] = [];
  const note =
    (name: string) =>
    (...values: unknown[]) =>
      told.push([name, ...values]);
  // Does nothing until startMic replaces it, so speakIntoMic has no effect before the microphone
  // is started.
  let onChunk: (chunk: Uint8Array) => void = () => {};
  const audio = {
    onIdle: null as (() => void) | null,
    idle: true,
    rate: 0,
    startMic: vi.fn(async (take: typeof onChunk) => {
      onChunk = take;
    }),
    play: vi.fn(() => {
      audio.idle = false;
    }),
    flush: vi.fn(() => {
      audio.idle = true;
    }),
    dropMic: vi.fn(),
    close: vi.fn(),
  };
  const delegate = vi.fn(async () => 'It rains.');
  const options: VoiceAgentOptions = {
    sessionToken: { session_id: 'session', ...token },
    clientTools: { delegate },
    callbacks: {
      onConnect: note('connected'),
      onDisconnect: ({ reason }) => note('ended')(reason),
      onModeChange: note('mode'),
      onUserTranscript: ({ segmentId, text, final }) => note('heard')(segmentId, text, final),
      onAgentResponseDelta: ({ segmentId, text }) => note('said')(segmentId, text),
      onNotice: note('notice'),
    },
  };
  const deps: VoiceAgentDeps = {
    openSocket(address) {
      const socket = new PlayedSocket(address);
      sockets.push(socket);
      return socket as unknown as WebSocket;
    },
    audio(rate) {
      audio.rate = rate;
      return audio as unknown as PcmAudioIo;
    },
  };
  return {
    options,
    deps,
    audio,
    delegate,
    sockets,
    /** What the page was told, and forgotten with that. */
    takeTold: () => told.splice(0),
    // A getter, so that it gives the newest socket after a reconnect. Before the first connection
    // it is undefined, despite the cast.
    get socket() {
      return sockets.at(-1) as PlayedSocket;
    },
    speakIntoMic: () => onChunk(new Uint8Array([1, 2])),
    /** All that was queued has been heard. */
    endPlayback() {
      // Set before the callback, so that a handler that checks idle sees the playback as finished.
      audio.idle = true;
      audio.onIdle?.();
    },
  };
}

export type PlayedAgent = ReturnType<typeof playAgent>;
