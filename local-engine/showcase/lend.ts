import { newId } from '../base/ids';
import { type Workspace, workspaceOf } from '../context';
import { changeBot, findBot, findMainBot } from '../homes/bots/bots';
import type { Grant } from '../sharing/grants';
import { createInvite } from '../sharing/invites';
import { redeem } from '../sharing/redeem';
import type { Cap, Terms } from '../sharing/terms';
import { type Listing, SHOWCASE } from './listings';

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

/** Gives it for good. The engine's own bots answer with the model of the person: nobody else pays. */
export function lendForGood(w: Workspace, listing: Listing): string {
  const own = findMainBot(w)?.settings.modelSelection;
  const { botId } = lend(w, listing, 'claim');
  if (listing.ownerId === SHOWCASE && own) changeBot(w, botId, { modelSelection: own });
  return botId;
}
