import type { ProviderInstance } from '../../engine/records/providerTypes';
import type {
  SponsorSubscription,
  SubscriptionState,
  SubscriptionTest,
} from '../../engine/records/subscription';

/** What is known of an account without the engine's word on it. */
export const assumeSubscription = (instance: ProviderInstance): SponsorSubscription => ({
  instanceId: instance.instanceId,
  label: instance.displayName || instance.instanceId,
  modelId: null,
  state: instance.authenticated === false ? 'sign_in_required' : 'ready',
  remainingPct: null,
  resetsAt: null,
});

const failures: [RegExp, SubscriptionState][] = [
  [/OFFLINE/, 'offline'],
  [/SIGN_IN|AUTH_REQUIRED_SUB|REAUTH/, 'sign_in_required'],
  [/QUOTA|EXHAUST/, 'exhausted'],
];

/** What a failed test says of the account; null where it says nothing. */
export function readFailedTest(code: string): SubscriptionTest | null {
  const state = failures.find(([pattern]) => pattern.test(code))?.[1];
  if (!state) return null;
  return { works: false, state, remainingPct: state === 'exhausted' ? 0 : null };
}

/** Whether guests get no answers in this state. */
export const needsAttention = (
  state: SubscriptionState,
): state is 'exhausted' | 'sign_in_required' | 'offline' => state !== 'ready' && state !== 'low';

/** The subscription that is shown: the one that was picked, else that of the account, else one that works. */
export const pickSubscription = (
  list: SponsorSubscription[],
  pickedId: string,
  accountId: string | undefined,
): SponsorSubscription | undefined =>
  list.find(({ instanceId }) => instanceId === pickedId) ??
  list.find(({ instanceId }) => instanceId === accountId) ??
  list.find(({ state }) => state === 'ready') ??
  list[0];
