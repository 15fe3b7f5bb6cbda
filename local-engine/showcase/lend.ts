import { newId } from '../base/ids';
import { languageOf } from '../base/words/language';
import { type Workspace, workspaceOf } from '../context';
import {
  changeBot,
  createBot,
  findBot,
  listBots,
  needRoomForBot,
  publishBot,
} from '../homes/bots/bots';
import { usualModel } from '../reach/models/selection';
import type { Grant } from '../sharing/grants';
import { createInvite } from '../sharing/invites';
import { redeem } from '../sharing/redeem';
import type { Cap, Terms } from '../sharing/terms';
import { type Listing, SHOWCASE } from './listings';
import { findOwn } from './ownListings';

/** What a demo may use of its owner's model in a day, all visitors of a bot together. */
const DEMO_TOKENS = 150_000;
/** What somebody may use in a month to whom the owner has given a bot. */
const GUEST_TOKENS = 500_000;

const noTokens: Cap = { unit: 'tokens', amount: 0, period: 'total', stopPct: null };

/** By which way a bot of the showcase comes to somebody. */
const caps = {
  demo: { ...noTokens, amount: DEMO_TOKENS, period: 'daily' },
  /** On a model of their own, until the owner agrees to more. */
  claim: noTokens,
  request: { ...noTokens, amount: GUEST_TOKENS, period: 'monthly' },
} satisfies Record<string, Cap>;
type Way = keyof typeof caps;

/** Of a bot in the showcase everybody has its work, and nobody what its owner has said to it. */
function termsFor(owner: Workspace, listing: Listing, way: Way, days: number | null): Terms {
  const { name, modelSelection } = findBot(owner, listing.botId).settings;
  const { instanceId, model, variant } = modelSelection;
  return {
    tier: 'public_sealed',
    name,
    lent: {
      instanceId,
      model,
      models: [{ id: model, label: model }],
      variant,
      providerLabel: 'Tolva',
    },
    cap: caps[way],
    history: 'fresh_only',
    hasLogs: false,
    hasKnowledge: false,
    hasFiles: false,
    computer: null,
    days,
    seats: way === 'demo' ? Number.MAX_SAFE_INTEGER : 1,
    ...(way === 'demo' && { within: 'demo' }),
    // What the engine's own bots are told is no secret.
    tellsHost: listing.ownerId === SHOWCASE,
  };
}

/** Gives a person a bot of the showcase. Whoever has it already goes on with the same one. */
export function lend(w: Workspace, listing: Listing, way: Way, days: number | null = null): Grant {
  const owner = workspaceOf(w, listing.ownerId);
  const { token } = createInvite(owner, listing.botId, termsFor(owner, listing, way, days));
  return redeem(w, { words: token, claimId: newId() }).grant;
}

/** One of the engine's own bots belongs to whoever takes it, and answers on their model. */
function giveOwn(w: Workspace, { slug, botId }: Listing): string {
  const { name, description, instructions } = findBot(workspaceOf(w, SHOWCASE), botId).settings;
  const known = listBots(w).find(({ settings }) => settings.instructions === instructions);
  if (known) return changeBot(w, known.id, { hidden: false }).id;
  needRoomForBot(w);
  const texts = findOwn(slug)?.texts[languageOf(w)];
  const bot = createBot(w, {
    name: texts?.title ?? name,
    description: texts?.tagline ?? description,
    instructions,
    modelSelection: usualModel(w),
    approvalMode: 'ask',
  });
  publishBot(w, bot.id);
  return bot.id;
}

/** Gives a bot for good. That of somebody else answers on their model only once they agree. */
export const giveForGood = (w: Workspace, listing: Listing): string =>
  listing.ownerId === SHOWCASE ? giveOwn(w, listing) : lend(w, listing, 'claim').botId;
