import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { StarterStatus } from '../../models/starter/status';

export interface QuotaNotice {
  key: string;
  text: string;
}

/** A selected model that cannot answer now. */
export interface MissingModel {
  name: string;
  /** The model's account if the engine still knows it, and why it does not respond. */
  account?: { instanceId: string; name: string; reason?: string };
}

/** Whether and with which model the bot can answer. */
export interface ReadinessValues {
  check: 'unknown' | 'checking' | 'ready' | 'none';
  /** The bot uses the subscription of the person who shared it. */
  isSponsored: boolean;
  sponsorName: string | null;
  sponsorProvider: string | null;
  hasNoModel: boolean;
  /** None of the user's own models is ready. The bot may still answer with a shared one. */
  needsProvider: boolean;
  /** The built-in practice bot answers, because no model is connected. */
  usesOnlyPractice: boolean;
  headerLabel: string;
  composerLabel: string;
  /** The selected model cannot answer, although others can. */
  missing: MissingModel | null;
  switchTarget: { instanceId: string; model: string | null; name: string } | null;
  isSwitching: boolean;
  /**
   * How the bot accesses the user's own model, which Tolva does not limit. Null for all other
   * models.
   */
  ownAccess: ProviderInstance['access'] | null;
  /** The bot uses the free messages of Tolva. */
  isOnStarter: boolean;
  /** The free messages are used up. */
  isStarterBlocked: boolean;
  /** The status of the free messages. Null if there is nothing to show. */
  starter: StarterStatus | null;
  quota: QuotaNotice | null;
}

/** Read it with `useStore(readiness, (state) => state.hasNoModel)`. The object never changes. */
export interface Readiness {
  get(): ReadinessValues;
  subscribe(listener: () => void): () => void;
  /** Switches the thread to `switchTarget`. */
  switchModel(): Promise<void>;
  dismissQuota(): void;
  /** Updates the number of free messages after the user has signed in to get some. */
  signedInToStarter(status: StarterStatus): void;
  /** The user starts or stops choosing their own model for a shared bot. */
  requestOwnModel(isWanted: boolean): void;
}
