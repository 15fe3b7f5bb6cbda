import type { RequestCore } from '../../engine/client/requestCore';
import type { RelayTransport } from '../../engine/endpoints/live';
import type { Selection } from '../../shell/engineState/types';

/** The sound of a call while it runs. */
export interface CallSound {
  setMuted(isMuted: boolean): void;
  /** Frees the microphone at once. It may be called twice. */
  close(): void;
}

export interface RelayCallHooks {
  connected(): void;
  /** What the user has said, so far. */
  heard(text: string): void;
  /** What the voice has answered, so far. */
  said(text: string): void;
  /** Something the user should know; null takes it back. */
  notice(text: string | null): void;
  /** The call has ended by itself. The control closes the sound then. */
  ended(reason: string): void;
}

/** Connects the page with a voice agent that the engine steers. */
export type StartRelayCall = (
  api: RequestCore,
  transport: RelayTransport,
  hooks: RelayCallHooks,
) => Promise<CallSound>;

export interface CallTarget extends Selection {
  callId: string;
}

export interface CallStatusProps {
  target: CallTarget;
  /** What was heard just now. */
  heard: string;
  /** The phrase that can be sent to the chat. */
  phrase: string;
}
