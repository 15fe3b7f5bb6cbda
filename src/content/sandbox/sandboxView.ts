import type { FallbackReason, SandboxMode } from './types';

/** What the bars around a frame show. */
export interface SandboxView {
  mode: SandboxMode;
  reason: FallbackReason | null;
  caps: string[];
  height: number;
  /** Whether the app has been drawn, which its first measure tells. */
  isDrawn: boolean;
  error: { message: string; line: number | null } | null;
  /** Whether the one repair request of this artifact is used up. */
  isHealed: boolean;
  /** The choice that has just gone to the chat. */
  sentLabel: string | null;
  /** The app has something for its own chat while another one is open. */
  isKeptBack: boolean;
  /** Actions and picks that no touch of the user stood behind. */
  refusals: number;
}
