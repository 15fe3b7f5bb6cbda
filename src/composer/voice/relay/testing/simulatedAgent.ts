/*
 * Surrounds a voice agent client with simulated connections, audio and page callbacks, all
 * controlled by the test. The client receives options and deps, and each socket it opens is added
 * to a list that the test can reach. Messages go in through receive, microphone audio through
 * speakIntoMic, and what the client reports to the page is collected until takeEvents is called.
 * Playback has no duration: it lasts until a flush or a call of endPlayback.
 */
import { vi } from 'vitest';
import type { RawRecord } from '../../../../engine/records/coerce';
import type { PcmAudioIo } from '../PcmAudioIo';
import type { VoiceAgentDeps, VoiceAgentOptions } from '../voiceAgent';

/** The agent's side of a WebSocket connection. */
export class SimulatedSocket {
  readyState = WebSocket.CONNECTING as number;
  closedWith: number | undefined;
  readonly sent: RawRecord[] = [];
  onopen: (() => void) | null = null;
  onmessage: ((event: { data: unknown }) => void) | null = null;
  onclose: ((event: { code: number }) => void) | null = null;

  constructor(readonly address: string) {}

  open() {
    // Set first, because a client may check the state in its onopen handler before it sends its
    // setup.
    this.readyState = WebSocket.OPEN;
    this.onopen?.();
  }
  send(text: string) {
    this.sent.push(JSON.parse(text));
  }
  /**
   * Keeps the code for the test to check and leaves onclose uncalled, so a close by the client is
   * not reported back to it as a lost connection.
   */
  close(code?: number) {
    this.readyState = WebSocket.CLOSED;
    this.closedWith = code;
  }
  receive(message: unknown) {
    // Objects are serialized like a server's messages. Strings pass through as they are, so
    // malformed JSON can be tested too.
    this.onmessage?.({ data: typeof message === 'string' ? message : JSON.stringify(message) });
  }
  /**
   * Simulates an end that the client did not ask for. Pass another code to test how the client
   * treats a specific close reason.
   */
  loseConnection(code = 1006) {
    this.readyState = WebSocket.CLOSED;
    this.onclose?.({ code });
  }
}

/** Simulates a voice agent without a service, a microphone or speakers. */
export function createSimulatedAgent(token: RawRecord) {
  const sockets: SimulatedSocket[] = [];
  // Each entry is the event's name followed by its values, for example ['heard', 's1', 'Hello',
  // true] for a final phrase of segment s1.
  const events: unknown[][] = [];
  const recordEvent =
    (name: string) =>
    (...values: unknown[]) =>
      events.push([name, ...values]);
  // Holds the client's microphone callback once startMic has been called. Until then, chunks are
  // ignored.
  let onChunk: (chunk: Uint8Array) => void = () => {};
  const audio = {
    onIdle: null as (() => void) | null,
    idle: true,
    rate: 0,
    startMic: vi.fn(async (take: typeof onChunk) => {
      onChunk = take;
    }),
    play: vi.fn(() => {
      // The audio stays busy however short the chunk is, so the test decides when the playback
      // ends.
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
      onConnect: recordEvent('connected'),
      // Just the reason is recorded, not the object around it, which keeps the expected arrays in
      // tests short.
      onDisconnect: ({ reason }) => recordEvent('ended')(reason),
      onModeChange: recordEvent('mode'),
      onUserTranscript: ({ segmentId, text, final }) =>
        recordEvent('heard')(segmentId, text, final),
      onAgentResponseDelta: ({ segmentId, text }) => recordEvent('said')(segmentId, text),
      onNotice: recordEvent('notice'),
    },
  };
  const deps: VoiceAgentDeps = {
    openSocket(address) {
      const socket = new SimulatedSocket(address);
      sockets.push(socket);
      return socket as unknown as WebSocket;
    },
    audio(rate) {
      // Records the playback rate that the client asked for. Every call returns the same audio
      // object, so its mocks add up over reconnects.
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
    /** Returns the callbacks that were called since the last time. */
    takeEvents: () => events.splice(0),
    // Evaluated on each access. A destructured copy would keep pointing to the old socket after a
    // reconnect.
    get socket() {
      return sockets.at(-1) as SimulatedSocket;
    },
    speakIntoMic: () => onChunk(new Uint8Array([1, 2])),
    /** Simulates the end of the playback. */
    endPlayback() {
      // The order matters: onIdle handlers may read idle, and it must already be true then.
      audio.idle = true;
      audio.onIdle?.();
    },
  };
}

export type SimulatedAgent = ReturnType<typeof createSimulatedAgent>;
