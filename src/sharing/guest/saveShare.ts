/*
 * Keeps the stored share of a bot in step with redeemed codes, leases and model changes. The
 * result of toStoredShare has to be passed to saveShare by the caller, whereas saveLease calls it
 * itself once the lease has proved to fit the bot. A changed account clears the account's fields,
 * and a changed grant clears nearly everything. The type of clearedGrantFields is built from the
 * keys of StoredShare, so a field added there does not compile until it is listed.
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
  clearedAccountFields,
  getSponsorAccount,
  getStoredShare,
  hasOtherAccount,
  type StoredShare,
  upsertSharedBot,
} from '../sharedBots';
import { getShareDetails } from './shareDetails';

/** The fields that belong to one grant. They are cleared when the grant changes. */
const clearedGrantFields: Record<
  Exclude<keyof StoredShare, 'kind' | 'switchedFrom' | 'switchedAt'>,
  undefined
> = {
  ...clearedAccountFields,
  sponsor: undefined,
  sponsorInstanceId: undefined,
  grantId: undefined,
  leaseId: undefined,
  capUsd: undefined,
  usedUsd: undefined,
  limitSeq85: undefined,
  liveAt: undefined,
  contentsSeq81: undefined,
  contentsGrantSeq81: undefined,
  ownInstanceId: undefined,
  physicalInstanceSeq73: undefined,
};

/**
 * Merges the new fields into the stored share of the bot. A new grant replaces the old one
 * completely.
 */
export function saveShare(botId: string, share: StoredShare): void {
  const stored = getStoredShare(botId);
  const oldGrantId = readGrantId(stored.grantId, stored.sponsorInstanceId);
  // With grant one stored and grant two arriving this is true, and switchedFrom becomes one. If
  // either id is missing, it is not a change of grant.
  const hasGrantChanged = oldGrantId && share.grantId && oldGrantId !== share.grantId;
  const hasSponsorChanged = hasGrantChanged || hasOtherAccount(stored, share);
  // The share may name the sponsor only by the alias of its grant. The known account is then
  // carried over, unless the sponsor has changed.
  const account =
    getSponsorAccount(share) ?? (hasSponsorChanged ? undefined : getSponsorAccount(stored));
  // A stored label describes the old model, so it is cleared with a new model id. A label that
  // arrives in the same share still wins, since it is spread later.
  const hasModelChanged = share.allowedModelId && share.allowedModelId !== stored.allowedModelId;
  // Later spreads override earlier ones: after a grant change the kind starts as gift, but a share
  // that says rent ends up as rent.
  upsertSharedBot({
    botId,
    ...(hasModelChanged && { modelLabel: undefined }),
    ...(hasSponsorChanged && { ...clearedAccountFields, grantId: undefined }),
    ...(hasGrantChanged && {
      ...clearedGrantFields,
      kind: 'gift',
      switchedFrom: oldGrantId,
      switchedAt: Date.now(),
    }),
    ...omitUndefined(share),
    ...(share.sponsorInstanceId && { physicalInstanceSeq73: account }),
    limitSeq85: mergeLimits(hasSponsorChanged ? undefined : stored.limitSeq85, share.limitSeq85),
  });
}

/** Combines the response to a redeemed code with the invitation that the guest has seen before. */
export function toStoredShare(redemption: Redemption, invitation: Invitation): StoredShare {
  const terms = mergeShareTerms(invitation.terms, redemption.terms);
  const { share } = redemption;
  // The sponsor named in the terms goes before the name of the inviter, which is only a fallback.
  const sponsor = terms.sponsor ?? inviterName(invitation.invitedBy) ?? undefined;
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

/** Stores the fields of a lease, unless the bot has another grant by now or is no longer shared. */
export function saveLease({ botId, share }: Lease, bots: Bot[]): void {
  const bot = bots.find(({ id }) => id === botId);
  if (!botId || bot?.shared === null || hasLoanEnded(bot)) return;
  // For a listed bot the grant comes from its combined details rather than from storage alone,
  // since the bot's own record may already name another one.
  const currentGrantId = bot ? getShareDetails(bot)?.grantId : getStoredShare(botId).grantId;
  const isOtherShare = share.grantId
    ? share.grantId !== currentGrantId
    : share.leaseId !== undefined && share.leaseId !== getStoredShare(botId).leaseId;
  // A bot without a known grant accepts the lease even if its lease id differs from the stored
  // one, because there is no grant that it could contradict.
  if (currentGrantId && isOtherShare) return;
  // One clock reading serves both times, so amounts and model list from the same lease age
  // together.
  const now = Date.now();
  saveShare(botId, {
    ...share,
    ...((share.capUsd !== undefined || share.limitSeq85) && { liveAt: now }),
    ...(share.allowedModels && { listAt: now }),
  });
}
