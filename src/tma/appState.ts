import type { AuthPhase } from '../shell/engineState/types';

/** A bot as the frame around the workspace shows it. */
export interface BotSummary {
  id: string;
  name: string;
  color?: string | undefined;
  busy: boolean;
  isDefault: boolean;
  /** Who shares the bot with this person. */
  badge?: string;
}

/** What the workspace tells the frame around it. */
export interface AppState {
  authPhase: AuthPhase;
  bots: BotSummary[];
  botId: string | null;
  threadId: string | null;
}

/** Remembers the last state, for a frame that was not there yet when it was told. */
type TmaWindow = Window & { __TOLVA_TMA73_STATE__?: AppState };

export const readAppState = (): AppState | null =>
  (window as TmaWindow).__TOLVA_TMA73_STATE__ ?? null;

export function keepAppState(state: AppState): void {
  (window as TmaWindow).__TOLVA_TMA73_STATE__ = state;
}
