import type { RawRecord } from '../../../engine/records/coerce';
import { PcmAudioIo } from './PcmAudioIo';

/** Something that the agent may ask the page to do. Its result is told to the agent. */
export type ClientTool = (input: RawRecord, call: { callId: string }) => Promise<string>;

export interface VoiceAgentCallbacks {
  onConnect(session: { sessionId: string }): void;
  /** The call has ended, and not because the page wanted it. */
  onDisconnect(end: { reason: string }): void;
  onModeChange(mode: 'speaking' | 'listening'): void;
  onUserTranscript(phrase: { segmentId: string; text: string; final: boolean }): void;
  onAgentResponseDelta(answer: { segmentId: string; text: string }): void;
  /** Something the user should know; null takes it back. */
  onNotice?(text: string | null): void;
}

export interface VoiceAgentOptions {
  /** What the engine has made out for this one call. */
  sessionToken: RawRecord & { session_id: string };
  /** The agent only writes down what the user says. */
  earsOnly?: boolean;
  clientTools: Record<string, ClientTool>;
  callbacks: VoiceAgentCallbacks;
}

export interface VoiceAgentSession {
  /** Without sound the agent takes the text in silently; otherwise it answers it aloud. */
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
