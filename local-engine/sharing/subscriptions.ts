/*
 * Shows an owner which model accounts can pay for guests, and tries one of them on request. The
 * list joins the providers and the instances by their id and keeps those that have a connection or
 * a sign-in. The test looks up the chosen model and checks the key against its server. Both add
 * the owner's remaining quota in the same form if it is known.
 */
import type { Workspace } from '../context';
import { checkKeyWithModel } from '../integrations/models/keyChecks';
import {
  findModel,
  listInstances,
  listProviders,
  modelServerAccess,
} from '../integrations/models/providers';
import { readAllowance } from '../integrations/starter/allowance';
import { isStarter } from '../integrations/starter/starterInstance';
import { getOwnerQuota } from './inviteBudget';

type Instance = ReturnType<typeof listInstances>[number];

/**
 * Only an explicit `false` counts as signed out; an unknown state passes.
 */
const isSignedIn = ({ snapshot }: Instance): boolean =>
  snapshot.state === 'available' && snapshot.authenticated !== false;

function describeOwnerQuota(w: Workspace) {
  const quota = getOwnerQuota(w, '');
  if (!quota) return {};
  // A use of 37.6 percent leaves 62.4, shown as 62. A use of 104 percent would give -4 and is
  // shown as 0.
  return {
    remaining_pct: Math.max(0, Math.round(100 - quota.percent)),
    resets_at: quota.resetsAt,
  };
}

/** Lists the model accounts with which an owner can pay for guests. */
export function listSubscriptions(w: Workspace) {
  // A provider of the kind `maker` needs a key to count; the other kinds count without one.
  const connectedIds = new Set(
    listProviders(w).flatMap(({ id, hasKey, kind }) => (kind !== 'maker' || hasKey ? id : [])),
  );
  // One of the two is enough, so a connected account without a sign-in stays in the list, marked
  // `sign_in_required`.
  const isOwn = (one: Instance) => connectedIds.has(one.instanceId) || isSignedIn(one);
  return {
    items: listInstances(w)
      .filter((one) => !isStarter(one) && isOwn(one))
      .map((one) => ({
        source: 'cloud',
        instance_id: one.instanceId,
        display_name: one.displayName,
        model_id: one.models.default,
        authenticated: one.snapshot.authenticated,
        ...(!isSignedIn(one) && { status: 'sign_in_required' }),
        ...describeOwnerQuota(w),
      })),
    pool_available: readAllowance(w) !== undefined,
  };
}

export async function testSubscription(w: Workspace, instanceId: string, model?: string) {
  const instance = listInstances(w).find((one) => one.instanceId === instanceId);
  const choice = { instanceId, model: model ?? instance?.models.default ?? '' };
  const found = findModel(w, choice);
  if (!found) {
    // Without a known model there is no server to ask, so the sign-in alone decides.
    const works = instance !== undefined && isSignedIn(instance);
    return { works, status: works ? 'ready' : 'sign_in_required' };
  }
  try {
    // A check that returns false means `offline`, while one that throws ends as
    // `sign_in_required`.
    const works = await checkKeyWithModel(modelServerAccess(w, found.provider), choice.model);
    return { works, status: works ? 'ready' : 'offline', ...(works && describeOwnerQuota(w)) };
  } catch {
    return { works: false, status: 'sign_in_required' };
  }
}
