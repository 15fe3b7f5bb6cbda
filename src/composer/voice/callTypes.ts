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
  /** Called with the whole text of the user's current phrase so far, not only the new words. */
  onUserText(text: string): void;
  /** Called with the whole text of the agent's current answer so far, not only the new words. */
  onAgentText(text: string): void;
  /** Called with a message to show to the user, or with null to remove it. */
  onNotice(text: string | null): void;
  /**
   * Called when the call ends without a request from the page. The receiver has to close the
   * audio. `unsentText` is what the user has said and the bot has not received.
   */
  onEnd(reason: string, unsentText: string): void;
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
