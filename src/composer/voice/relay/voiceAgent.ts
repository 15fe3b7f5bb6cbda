import type { RawRecord } from '../../../engine/records/coerce';
import { PcmAudioIo } from './PcmAudioIo';

/** A function that the agent can call on the page. The agent receives its result. */
export type ClientTool = (input: RawRecord, call: { callId: string }) => Promise<string>;

export interface VoiceAgentCallbacks {
  onConnect(session: { sessionId: string }): void;
  /** Called when the agent or the network ends the call, but not when the page does. */
  onDisconnect(end: { reason: string }): void;
  onModeChange(mode: 'speaking' | 'listening'): void;
  onUserTranscript(phrase: { segmentId: string; text: string; final: boolean }): void;
  onAgentResponseDelta(answer: { segmentId: string; text: string }): void;
  /** Called with a message to show to the user, or with null to remove it. */
  onNotice?(text: string | null): void;
}

export interface VoiceAgentOptions {
  /** The session that the engine has created for this call. */
  sessionToken: RawRecord & { session_id: string };
  /** The agent only transcribes the user's speech. */
  earsOnly?: boolean;
  clientTools: Record<string, ClientTool>;
  callbacks: VoiceAgentCallbacks;
}

export interface VoiceAgentSession {
  /**
   * With `audio` the agent answers the text aloud. Otherwise it only adds the text to its
   * context.
   */
  sendUserMessage(text: string, how: { audio: boolean }): void;
  setMicMuted(isMuted: boolean): void;
  end(): void;
}

export interface VoiceAgentDeps {
  openSocket(address: string): WebSocket;
  audio(playbackRate: number): PcmAudioIo;
}

export const browserDeps: VoiceAgentDeps = {
  openSocket: (address) => new WebSocket(address),
  audio: (playbackRate) => new PcmAudioIo(playbackRate),
};
