import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { asRecord, asSentText, nonEmptyText } from '../../engine/records/coerce';
import { type Claim, retryAfterSeconds } from './accessCode';
import type { CatalogBot } from './catalog';
import { catalogGeneration, resetBotCatalog } from './loadCatalog';

export interface CodeActivation {
  status: 'active' | 'pending_confirm';
  provider: string;
  botId: string | null;
  grantId: string | null;
  /** Of a link that leads into a room. */
  roomId: string | null;
  redirectPath: string | null;
}

export type ActivationFailure = 'network' | 'rate' | 'invalid' | 'removed' | 'signin' | 'server';

export class CodeActivationError extends Error {
  constructor(
    readonly kind: ActivationFailure,
    /** Only after too many attempts. */
    readonly retryAfterSec = 0,
  ) {
    super(kind);
  }
}

const states: Record<string, CodeActivation['status']> = {
  active: 'active',
  unlocked: 'active',
  pending_confirm: 'pending_confirm',
};

function failureOf(status: number, code: unknown): ActivationFailure {
  if (code === 'ERR_ACCESS_REMOVED') return 'removed';
  if (status === 0 || status === 408) return 'network';
  if (status === 401) return 'signin';
  return [400, 404, 410].includes(status) ? 'invalid' : 'server';
}

/** Unlocks what a code opens. Rejects with a `CodeActivationError`. */
export async function activateAccessCode(claim: Claim): Promise<CodeActivation> {
  const { code, catalogBotId, claimId } = claim;
  const own = catalogGeneration();
  const asked = { code, ...(catalogBotId && { catalog_bot_id: catalogBotId }), claim_id: claimId };
  const { ok, status, headers, body } = await fetchEngineJson('/api/bots/activate-code', {
    ...jsonInit('POST', asked),
    headers: { 'idempotency-key': claimId },
  });
  if (status === 429) {
    throw new CodeActivationError('rate', retryAfterSeconds(headers?.get('retry-after') ?? null));
  }
  if (status === 401 && own === catalogGeneration()) resetBotCatalog();
  const answer = asRecord(body);
  const state = states[asSentText(answer.status)];
  if (!ok || answer.ok === false || !state) {
    throw new CodeActivationError(ok ? 'server' : failureOf(status, answer.code));
  }
  return {
    status: state,
    provider: asSentText(answer.provider),
    botId: nonEmptyText(answer.bot_id),
    grantId: nonEmptyText(answer.grant_id),
    roomId: nonEmptyText(answer.room_id),
    redirectPath: nonEmptyText(answer.redirect_path),
  };
}

/** The person's own bot that an activation has opened, as far as the catalogue tells it. */
export function activatedBotId(
  { botId, grantId }: CodeActivation,
  bot: CatalogBot | null,
  items: CatalogBot[],
): string | null {
  const found = (isIt: (item: CatalogBot) => boolean) =>
    items.find((item) => item.botId !== null && isIt(item))?.botId;
  return (
    botId ??
    (grantId && found((item) => item.grantId === grantId)) ??
    (bot && found((item) => item.catalogBotId === bot.catalogBotId)) ??
    null
  );
}
