import type { RequestCore } from '../../engine/client/requestCore';
import type { RelayTransport } from '../../engine/endpoints/live';
import type { Selection } from '../../shell/engineState/types';

/** Controls the audio of a running call. */
export interface CallSound {
  setMuted(isMuted: boolean): void;
  /** Releases the microphone immediately. Repeated calls have no effect. */
  close(): void;
}

export interface RelayCallHooks {
  onConnect(): void;
  /** The current phrase of the user, from its beginning. */
  onUserText(text: string): void;
  /** The current answer of the voice agent, from its beginning. */
  onAgentText(text: string): void;
  /** A message for the user. Null removes it. */
  onNotice(text: string | null): void;
  /** The call has ended by itself. The receiver closes the audio. */
  onEnd(reason: string): void;
}

/** Connects the page to a voice agent that the engine controls. */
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
  /** The words that were recognised last. */
  heard: string;
  /** The phrase that the user can send to the chat. */
  phrase: string;
}
