import type { AuthPhase } from '../shell/engineState/types';

export interface BotSummary {
  id: string;
  name: string;
  color?: string | undefined;
  busy: boolean;
  isDefault: boolean;
  /** The name of the person who shares the bot. */
  badge?: string;
}

/** The state that the workspace publishes to the Mini App. */
export interface AppState {
  authPhase: AuthPhase;
  bots: BotSummary[];
  botId: string | null;
  threadId: string | null;
}

/** The window keeps the last published state, because the Mini App may start to listen later. */
type TmaWindow = Window & { __TOLVA_TMA73_STATE__?: AppState };

export const readAppState = (): AppState | null =>
  (window as TmaWindow).__TOLVA_TMA73_STATE__ ?? null;

export function saveAppState(state: AppState): void {
  (window as TmaWindow).__TOLVA_TMA73_STATE__ = state;
}
