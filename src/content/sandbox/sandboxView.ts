import type { FallbackReason, SandboxMode } from './sandboxTypes';

/** The state that the bars around the frame show. */
export interface SandboxView {
  mode: SandboxMode;
  reason: FallbackReason | null;
  caps: string[];
  height: number;
  /** Whether the app has rendered. It reports its height for the first time then. */
  isRendered: boolean;
  error: { message: string; line: number | null } | null;
  /** Whether the single fix request for this artifact has been used. */
  isFixRequested: boolean;
  /** The label of the action that was just sent to the chat. */
  sentLabel: string | null;
  /** Whether the app could not send an action because another chat is open. */
  isBlockedByOtherChat: boolean;
  /** The number of actions and picks that were blocked because they were not caused by the user. */
  blockedActionCount: number;
}
