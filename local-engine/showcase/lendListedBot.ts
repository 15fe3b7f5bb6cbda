import { newId } from '../base/ids';
import { languageOf } from '../base/texts/language';
import { type Workspace, workspaceOf } from '../context';
import { defaultModelForNewBot } from '../integrations/models/modelSelection';
import { createInvite, requireInvite } from '../sharing/botInvites';
import {
  type Grant,
  getGrantState,
  isRevoked,
  listCurrentGrants,
  listGrantsOfGuest,
} from '../sharing/grants';
import { SHOWCASE_ACCOUNT } from '../sharing/hostModel';
import { redeem } from '../sharing/redeem';
import { type Cap, getTermsWithoutMemory, type Terms } from '../sharing/terms';
import {
  changeBot,
  createBot,
  listBots,
  publishBot,
  requireBelowBotLimit,
  requireBot,
} from '../workspaces/bots/bots';
import { findBuiltInListing } from './builtInListings';
import type { Listing } from './listings';

const DAY = 24 * 3600_000;
/** What all visitors' demos of one bot may use of its owner's model in a day. */
const DEMO_TOKENS = 150_000;
/** What a person may use in a month after the owner has approved their request for a bot. */
const GUEST_TOKENS = 500_000;

const noBudget: Cap = { unit: 'tokens', amount: 0, period: 'total', stopPct: null };

const budgets = {
  demo: { ...noBudget, amount: DEMO_TOKENS, period: 'daily' },
  /** The bot answers on the guest's own model until the owner grants a budget. */
  claim: { ...noBudget, endsAt: 0 },
  request: { ...noBudget, amount: GUEST_TOKENS, period: 'monthly' },
} satisfies Record<string, Cap>;
type LoanReason = keyof typeof budgets;

/** Guests can use a listed bot, but they see nothing of the owner's conversations or files. */
function getListingTerms(
  owner: Workspace,
  listing: Listing,
  reason: LoanReason,
  days: number | null,
): Terms {
  return {
    ...getTermsWithoutMemory(requireBot(owner, listing.botId), 'Tolva'),
    tier: 'public_sealed',
    cap: budgets[reason],
    computer: null,
    days,
    seats: reason === 'demo' ? Number.MAX_SAFE_INTEGER : 1,
    ...(reason === 'demo' && { within: 'demo' }),
    // The instructions of built-in bots are not secret.
    tellsHost: listing.ownerId === SHOWCASE_ACCOUNT,
  };
}

const hasBotForGood = (w: Workspace, { botId }: Listing): boolean =>
  listGrantsOfGuest(w).some((grant) => {
    const invite = requireInvite(w, grant.inviteId);
    return invite.botId === botId && grant.endsAt === null && !isRevoked(grant, invite);
  });

/**
 * Lends a listed bot to a person. A person who has the bot already keeps using the same one. If
 * they have it for good, only the owner's model ends after `days`.
 */
export function lendListedBot(
  w: Workspace,
  listing: Listing,
  reason: LoanReason,
  days: number | null = null,
): Grant {
  const owner = workspaceOf(w, listing.ownerId);
  const terms = getListingTerms(owner, listing, reason, days);
  if (days !== null && hasBotForGood(w, listing)) {
    terms.days = null;
    terms.cap = { ...terms.cap, endsAt: w.clock.now() + days * DAY };
  }
  const { token } = createInvite(owner, listing.botId, terms);
  return redeem(w, { code: token, claimId: newId() }).grant;
}

/** A built-in bot is copied, belongs to the person who takes it, and answers on their model. */
function copyBuiltInBot(w: Workspace, { slug, botId }: Listing): string {
  const { name, description, instructions } = requireBot(
    workspaceOf(w, SHOWCASE_ACCOUNT),
    botId,
  ).settings;
  const existing = listBots(w).find(({ settings }) => settings.instructions === instructions);
  if (existing) return changeBot(w, existing.id, { hidden: false }).id;
  requireBelowBotLimit(w);
  const texts = findBuiltInListing(slug)?.texts[languageOf(w)];
  const bot = createBot(w, {
    name: texts?.title ?? name,
    description: texts?.tagline ?? description,
    instructions,
    modelSelection: defaultModelForNewBot(w),
    approvalMode: 'ask',
  });
  publishBot(w, bot.id);
  return bot.id;
}

/** Returns the access that a person has to another person's bot already. It can be paused. */
export const findCurrentGrant = (w: Workspace, botId: string): Grant | undefined =>
  listCurrentGrants(w).find((grant) => {
    const invite = requireInvite(w, grant.inviteId);
    return invite.botId === botId && getGrantState(grant, invite, w.clock.now()) !== 'ended';
  });

/**
 * Gives a person a bot without an end date. Another person's bot uses its owner's model only
 * after the owner has agreed. Someone who has been lent the bot already keeps what they have.
 */
export function giveListedBot(w: Workspace, listing: Listing): string {
  if (listing.ownerId === SHOWCASE_ACCOUNT) return copyBuiltInBot(w, listing);
  const existing = findCurrentGrant(w, listing.botId);
  if (existing) return changeBot(w, existing.botId, { hidden: false }).id;
  return lendListedBot(w, listing, 'claim').botId;
}
