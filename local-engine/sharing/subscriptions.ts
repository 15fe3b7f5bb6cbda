import type { Workspace } from '../context';
import { accessTo, findModel, listInstances, listProviders } from '../reach/models/providers';
import { tryModel } from '../reach/models/refusedKeys';
import { readAllowance } from '../reach/starter/allowance';
import { isStarter } from '../reach/starter/instance';
import { quotaOf } from './budget';

type Instance = ReturnType<typeof listInstances>[number];

const isReady = ({ snapshot }: Instance): boolean =>
  snapshot.state === 'available' && snapshot.authenticated !== false;

/** What is left of the owner's own quota, where a spending cap says how much that is. */
function describeQuota(w: Workspace) {
  const quota = quotaOf(w, '');
  if (!quota) return {};
  return {
    remaining_pct: Math.max(0, Math.round(100 - quota.percent)),
    resets_at: quota.resetsAt,
  };
}

/** The accounts with which an owner can pay for guests, and whether they answer. */
export function listSubscriptions(w: Workspace) {
  const known = new Set(
    listProviders(w).flatMap(({ id, hasKey, kind }) => (kind !== 'maker' || hasKey ? id : [])),
  );
  const isOwn = (one: Instance) => known.has(one.instanceId) || isReady(one);
  return {
    items: listInstances(w)
      .filter((one) => !isStarter(one) && isOwn(one))
      .map((one) => ({
        source: 'cloud',
        instance_id: one.instanceId,
        display_name: one.displayName,
        model_id: one.models.default,
        authenticated: one.snapshot.authenticated,
        ...(!isReady(one) && { status: 'sign_in_required' }),
        ...describeQuota(w),
      })),
    pool_available: readAllowance(w) !== undefined,
  };
}

/** Whether an account answers at this moment. */
export async function testSubscription(w: Workspace, instanceId: string, model?: string) {
  const instance = listInstances(w).find((one) => one.instanceId === instanceId);
  const choice = { instanceId, model: model ?? instance?.models.default ?? '' };
  const found = findModel(w, choice);
  if (!found) {
    const works = instance !== undefined && isReady(instance);
    return { works, status: works ? 'ready' : 'sign_in_required' };
  }
  try {
    const works = await tryModel(accessTo(w, found.provider), choice.model);
    return { works, status: works ? 'ready' : 'offline', ...(works && describeQuota(w)) };
  } catch {
    return { works: false, status: 'sign_in_required' };
  }
}
