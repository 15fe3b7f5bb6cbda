import type { ProviderInstance } from '../../engine/records/providerTypes';
import type {
  SponsorSubscription,
  SubscriptionState,
  SubscriptionTest,
} from '../../engine/records/subscription';

/** Returns a subscription with an assumed state, for engines that cannot report it. */
export const assumeSubscription = (instance: ProviderInstance): SponsorSubscription => ({
  instanceId: instance.instanceId,
  label: instance.displayName || instance.instanceId,
  modelId: null,
  state: instance.authenticated === false ? 'sign_in_required' : 'ready',
  remainingPct: null,
  resetsAt: null,
});

const errorPatterns: [RegExp, SubscriptionState][] = [
  [/OFFLINE/, 'offline'],
  [/SIGN_IN|AUTH_REQUIRED_SUB|REAUTH/, 'sign_in_required'],
  [/QUOTA|EXHAUST/, 'exhausted'],
];

/**
 * Converts the error of a test into the state of the subscription. Returns null if the error has
 * another reason.
 */
export function parseTestError(code: string): SubscriptionTest | null {
  const state = errorPatterns.find(([pattern]) => pattern.test(code))?.[1];
  if (!state) return null;
  return { works: false, state, remainingPct: state === 'exhausted' ? 0 : null };
}

/** Whether the subscription cannot answer guests in this state. */
export const needsAttention = (
  state: SubscriptionState,
): state is 'exhausted' | 'sign_in_required' | 'offline' => state !== 'ready' && state !== 'low';

/** Returns the selected subscription, else that of the account, else one that works. */
export const pickSubscription = (
  list: SponsorSubscription[],
  pickedId: string,
  accountId: string | undefined,
): SponsorSubscription | undefined =>
  list.find(({ instanceId }) => instanceId === pickedId) ??
  list.find(({ instanceId }) => instanceId === accountId) ??
  list.find(({ state }) => state === 'ready') ??
  list[0];
