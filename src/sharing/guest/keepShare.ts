/*
 * Merges what redemptions, leases and other callers tell about a share into the stored record of a
 * bot. The writes go through keepShare; keepLease first drops leases that do not fit the bot,
 * while readRedemption only builds the fields and stores nothing. The old record is read before
 * each write, because its grant and account decide which fields are cleared.
 */
import { omitUndefined } from '../../engine/records/copyFields';
import type { Invitation } from '../../engine/records/invitation';
import type { Lease } from '../../engine/records/lease';
import type { Redemption } from '../../engine/records/redemption';
import { readGrantId } from '../../engine/records/share';
import { mergeShareTerms } from '../../engine/records/shareTerms';
import type { Bot } from '../../engine/records/types';
import { hasLoanEnded } from '../../engine/sharedBots';
import { inviterName } from '../inviteTexts';
import { mergeLimits } from '../limits';
import { summarizeShareContents } from '../shareContents';
import {
  accountOf,
  hasOtherAccount,
  ofAccount,
  type StoredShare,
  storedShare,
  upsertSharedBot,
} from '../sharedBots';
import { shareDetails } from './share';

/** Everything that belongs to one grant, and goes with it. */
const nothing: Record<
  Exclude<keyof StoredShare, 'kind' | 'switchedFrom' | 'switchedAt'>,
  undefined
> = {
  sponsor: undefined,
  provider: undefined,
  allowedModels: undefined,
  allowedModelId: undefined,
  sponsorInstanceId: undefined,
  modelLabel: undefined,
  modelLabelsSeq73: undefined,
  grantId: undefined,
  leaseId: undefined,
  capUsd: undefined,
  usedUsd: undefined,
  limitSeq85: undefined,
  liveAt: undefined,
  listAt: undefined,
  contentsSeq81: undefined,
  contentsGrantSeq81: undefined,
  ownInstanceId: undefined,
  physicalInstanceSeq73: undefined,
};

/** Lays what has become known over what was; another grant begins anew. */
export function keepShare(botId: string, share: StoredShare): void {
  const old = storedShare(botId);
  const before = readGrantId(old.grantId, old.sponsorInstanceId);
  // Both grants must be known for a switch. A share without a grant id, such as a bare model
  // change, does not by itself discard the old grant.
  const isSwitch = before && share.grantId && before !== share.grantId;
  const isOther = isSwitch || hasOtherAccount(old, share);
  // An update that names no account keeps the stored one, but only while the sponsor is the same.
  const account = accountOf(share) ?? (isOther ? undefined : accountOf(old));
  const hasOtherModel = share.allowedModelId && share.allowedModelId !== old.allowedModelId;
  // The order matters: clearing entries come first and the new fields are laid over them. Absent
  // fields are omitted from the share, so they cannot pass for cleared ones. The limit comes last
  // because it is merged from old and new.
  upsertSharedBot({
    botId,
    ...(hasOtherModel && { modelLabel: undefined }),
    ...(isOther && { ...ofAccount, grantId: undefined }),
    ...(isSwitch && { ...nothing, kind: 'gift', switchedFrom: before, switchedAt: Date.now() }),
    ...omitUndefined(share),
    ...(share.sponsorInstanceId && { physicalInstanceSeq73: account }),
    limitSeq85: mergeLimits(isOther ? undefined : old.limitSeq85, share.limitSeq85),
  });
}

/** What a redemption tells, together with the invitation that was looked at before. */
export function readRedemption(redemption: Redemption, invitation: Invitation): StoredShare {
  const terms = mergeShareTerms(invitation.terms, redemption.terms);
  const { share } = redemption;
  const sponsor = terms.sponsor ?? inviterName(invitation.invitedBy) ?? undefined;
  // A lease id makes this a rent only when the share names no kind itself. The grant id is stored
  // beside the contents so that shareDetails can withhold them under another grant.
  return omitUndefined({
    ...share,
    kind: share.kind ?? (share.leaseId ? 'rent' : 'gift'),
    sponsor,
    provider: terms.provider?.slice(0, 80),
    modelLabel: terms.modelLabel?.slice(0, 80),
    contentsSeq81: summarizeShareContents(terms, sponsor),
    contentsGrantSeq81: share.grantId,
    limitSeq85: mergeLimits(invitation.limit, share.limitSeq85),
  });
}

/** Keeps what a lease tells, unless its bot has moved on to another grant or has none any more. */
export function keepLease({ botId, share }: Lease, bots: Bot[]): void {
  const bot = bots.find(({ id }) => id === botId);
  // A bot that is not in the list gives undefined here, not null, so its lease goes on and is
  // compared with the stored share.
  if (!botId || bot?.shared === null || hasLoanEnded(bot)) return;
  const current = bot ? shareDetails(bot)?.grantId : storedShare(botId).grantId;
  // The grant id decides where the lease has one; otherwise the lease id does. A lease with
  // neither is taken to belong to the bot.
  const isOfOther = share.grantId
    ? share.grantId !== current
    : share.leaseId !== undefined && share.leaseId !== storedShare(botId).leaseId;
  if (current && isOfOther) return;
  const now = Date.now();
  // Each time is set only if the lease told that part. Otherwise old amounts or an old model list
  // would look fresh to shareDetails.
  keepShare(botId, {
    ...share,
    ...((share.capUsd !== undefined || share.limitSeq85) && { liveAt: now }),
    ...(share.allowedModels && { listAt: now }),
  });
}
