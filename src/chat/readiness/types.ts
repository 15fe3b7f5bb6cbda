import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { StarterStatus } from '../../models/starter/status';

export interface QuotaNotice {
  key: string;
  text: string;
}

/** A chosen model that cannot answer now. */
export interface MissingModel {
  name: string;
  /** Where it is, if the engine still knows the place, and why that does not answer. */
  account?: { instanceId: string; name: string; reason?: string };
}

/** What the chat knows about the bot's way to answer. */
export interface ReadinessValues {
  check: 'unknown' | 'checking' | 'ready' | 'none';
  /** The bot answers on the subscription of the person who shared it. */
  isSponsored: boolean;
  sponsorName: string | null;
  sponsorProvider: string | null;
  hasNoModel: boolean;
  /** No own model is ready, whatever the bot can answer on. */
  needsProvider: boolean;
  /** The built-in practice bot answers, for want of an own model. */
  onlyPractises: boolean;
  headerLabel: string;
  composerLabel: string;
  /** Others could answer, but not the one that is chosen. */
  missing: MissingModel | null;
  switchTarget: { instanceId: string; model: string | null; name: string } | null;
  isSwitching: boolean;
  /** What the bot answers on, where that is the user's own, which Tolva does not limit. */
  ownAccess: ProviderInstance['access'] | null;
  /** The bot answers with the free messages of Tolva. */
  isOnStarter: boolean;
  /** They are used up. */
  isStarterBlocked: boolean;
  /** How many are left, where the engine grants any. */
  starter: StarterStatus | null;
  quota: QuotaNotice | null;
}

/** Read it with `useStore(readiness, (state) => state.hasNoModel)`. The object never changes. */
export interface Readiness {
  get(): ReadinessValues;
  subscribe(listener: () => void): () => void;
  /** Moves the thread to the switch target. */
  switchModel(): Promise<void>;
  dismissQuota(): void;
  /** Takes over the allowance of an account that the user has just signed in to. */
  signedInToStarter(status: StarterStatus): void;
  /** The user wants to move a shared bot to a model of his own, or has stopped choosing one. */
  requestOwnModel(isWanted: boolean): void;
}
