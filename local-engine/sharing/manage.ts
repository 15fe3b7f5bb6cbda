import { type Workspace, workspaceOf } from '../context';
import { changeBot, lookUpBot, publishBot } from '../homes/bots/bots';
import { lentInstanceOf } from '../homes/bots/lentModel';
import { listInstances } from '../reach/models/providers';
import { isUsedUp } from './budget';
import {
  changeGrant,
  findGrant,
  type Grant,
  grantsOfInvite,
  isTakenBack,
  readGrantOf,
  type Side,
  stateOf,
} from './grants';
import { changeInvite, findInvite, type Invite } from './invites';
import { lentModelOf, needPrices } from './lentModel';
import { endLentTurns } from './lentTurns';
import { SharingRefusal } from './refusals';
import type { Cap, LentModel } from './terms';

export const accessActions = ['pause', 'resume', 'revoke'] as const;
export type AccessAction = (typeof accessActions)[number];

const statusAfter = { pause: 'paused', resume: 'active', revoke: 'revoked' } as const;

/** Tells the guests' pages how their bots stand now, and ends what no longer may go on. */
export function tellGuests(w: Workspace, grants: Grant[]): void {
  w.db.afterCommit(() => {
    endLentTurns(w);
    for (const { guestId, botId } of grants) {
      const guest = workspaceOf(w, guestId);
      if (lookUpBot(guest, botId)) publishBot(guest, botId);
    }
  });
}

export function actOnInvite(w: Workspace, id: string, action: AccessAction): void {
  const invite = findInvite(w, id);
  if (invite.status === 'revoked' && action !== 'revoke') {
    throw new SharingRefusal('ERR_INVITE_REVOKED');
  }
  changeInvite(w, invite, { status: statusAfter[action] });
  tellGuests(w, grantsOfInvite(w, id));
}

/** Whether one side may change what the other has set: a guest undoes only what guests have done. */
export function mayAct(
  { status, setBy }: Pick<Grant, 'status' | 'setBy'>,
  side: Side,
  action: AccessAction,
): boolean {
  if (action === 'revoke') return true;
  if (status === 'revoked' || status === 'pending_confirm') return false;
  return side === 'owner' || status === 'active' || setBy === 'guest';
}

export function actOnGrant(w: Workspace, id: string, action: AccessAction): void {
  const { grant, side } = findGrant(w, id);
  if (!mayAct(grant, side, action)) {
    const code = grant.status === 'revoked' ? 'ERR_GRANT_REVOKED' : 'ERR_GRANT_PAUSED';
    throw new SharingRefusal(code);
  }
  const isEnded = grant.status === 'revoked';
  if (!isEnded || side === 'owner')
    changeGrant(w, id, { status: statusAfter[action], setBy: side });
  tellGuests(w, [grant]);
}

/** The guest has said yes in Telegram. */
export function confirmGrant(engine: Workspace, id: string): void {
  const grant = readGrantOf(engine, id);
  if (grant.status !== 'pending_confirm') return;
  changeGrant(engine, id, { status: 'active' });
  changeBot(workspaceOf(engine, grant.guestId), grant.botId, { hidden: false });
}

/** Does what was asked for once, however often the same request comes. */
export function onceFor(w: Workspace, key: string | undefined, work: () => void): void {
  w.db.transaction(() => {
    if (key !== undefined) {
      w.db.run('DELETE FROM sharingKeys WHERE at < ?', w.clock.now() - 30 * DAY);
      const sql = 'INSERT OR IGNORE INTO sharingKeys (accountId, key, at) VALUES (?, ?, ?)';
      if (w.db.run(sql, w.accountId, key, w.clock.now()) === 0) return;
    }
    work();
  });
}

export function topUp(w: Workspace, id: string, delta: number): void {
  const invite = findInvite(w, id);
  const { cap } = invite.terms;
  // No limit has no more to give.
  if (cap.amount === null) return;
  const terms = { ...invite.terms, cap: { ...cap, amount: cap.amount + delta } };
  changeInvite(w, invite, { terms });
  tellGuests(w, grantsOfInvite(w, id));
}

const GIFT_TOKENS = 500_000;

/** The budget that guests get once more with the yes of the owner; nothing while some of it is left. */
export function renewedCap(w: Workspace, invite: Invite): Cap | undefined {
  if (!isUsedUp(w, invite)) return undefined;
  const { cap } = invite.terms;
  // Whoever has a bot from the showcase began without a budget.
  const amount = cap.unit === 'tokens' && cap.amount === 0 ? GIFT_TOKENS : cap.amount;
  return { ...cap, amount, countsFrom: w.clock.now() + 1 };
}

export function renewBudget(w: Workspace, id: string): void {
  const invite = findInvite(w, id);
  const cap = renewedCap(w, invite);
  if (!cap) return;
  changeInvite(w, invite, { terms: { ...invite.terms, cap } });
  tellGuests(w, grantsOfInvite(w, id));
}

const DAY = 24 * 3600_000;

/** Gives a guest more time, from now on where the old time is over. */
export function extend(w: Workspace, grantId: string, days: number): void {
  const { grant, invite, side } = findGrant(w, grantId);
  if (side !== 'owner') throw new SharingRefusal('ERR_GRANT_NOT_FOUND');
  if (isTakenBack(grant, invite)) throw new SharingRefusal('ERR_GRANT_REVOKED');
  if (grant.endsAt === null) return;
  const endsAt = Math.max(grant.endsAt, w.clock.now()) + days * DAY;
  changeGrant(w, grantId, { endsAt });
  tellGuests(w, [grant]);
}

/** The console offers whole accounts, other pages one model of the account that is lent already. */
function readSwap(w: Workspace, { terms }: Invite, wanted: string): LentModel {
  const { lent } = terms;
  if (lent && lent.instanceId === wanted) return lent;
  const instances = listInstances(w);
  const same = instances.find(({ instanceId }) => instanceId === lent?.instanceId);
  const model = same?.models.options.find(({ id }) => id === wanted);
  if (lent && model) {
    const others = lent.models.filter(({ id }) => id !== wanted);
    const models = [{ id: wanted, label: model.label }, ...others];
    return { ...lent, variant: undefined, model: wanted, models };
  }
  const account = instances.find(({ instanceId }) => instanceId === wanted);
  const usual = account?.models.options.find(({ id }) => id === account.models.default);
  if (!account || !usual) throw new SharingRefusal('ERR_MODEL_NOT_ALLOWED');
  return {
    instanceId: account.instanceId,
    model: usual.id,
    models: [{ id: usual.id, label: usual.label }],
    providerLabel: account.displayName,
  };
}

/** Lets the guests of an invitation go on with another model of the owner. */
export function swapModel(w: Workspace, id: string, wanted: string): void {
  const invite = findInvite(w, id);
  const lent = readSwap(w, invite, wanted);
  needPrices(w, { lent, cap: invite.terms.cap });
  const grants = grantsOfInvite(w, id);
  changeInvite(w, invite, { terms: { ...invite.terms, lent } });
  for (const grant of grants) changeGrant(w, grant.id, { model: undefined });
  tellGuests(w, grants);
}

/** The guest chooses among the models that are lent. */
export function chooseModel(w: Workspace, id: string, wanted: string, instanceId?: string) {
  const { grant, invite } = findGrant(w, id);
  const state = stateOf(grant, invite, w.clock.now());
  if (state === 'ended') throw new SharingRefusal('ERR_GRANT_REVOKED');
  if (state !== 'active') throw new SharingRefusal('ERR_GRANT_PAUSED');
  const isSame = instanceId === undefined || instanceId === lentInstanceOf(id);
  if (!isSame) throw new SharingRefusal('ERR_PROVIDER_LOCKED');
  const chosen = lentModelOf(invite.terms, wanted);
  if (chosen.model !== wanted) throw new SharingRefusal('ERR_MODEL_NOT_ALLOWED');
  changeGrant(w, id, { model: wanted });
  tellGuests(w, [grant]);
  return {
    allowed_model_id: wanted,
    model_label: chosen.models.find((one) => one.id === wanted)?.label,
    sponsor_instance_id: lentInstanceOf(id),
  };
}
