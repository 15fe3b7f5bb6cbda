import type { FallbackReason, SandboxMode } from './sandboxTypes';

/** The state of a running app, as the bars around its frame show it. */
export interface SandboxView {
  mode: SandboxMode;
  reason: FallbackReason | null;
  caps: string[];
  height: number;
  /** Whether the app has rendered. This is known when it reports its height for the first time. */
  isRendered: boolean;
  error: { message: string; line: number | null } | null;
  /** Whether the single fix request for this artifact has been used. */
  isFixRequested: boolean;
  /** The label of the action that was just sent to the chat. */
  sentLabel: string | null;
  /** Whether the app could not send an action because another chat is open. */
  isBlockedByOtherChat: boolean;
  /**
   * The number of actions and picked elements that were blocked, because neither a click nor a
   * key press of the user caused them.
   */
  blockedActionCount: number;
}
