import { jsonInit } from '../../engine/callApi';
import { fetchEngineJson } from '../../engine/client/engineFetch';
import { type InviteTarget, normalizeInviteTarget } from '../../engine/endpoints/sharing';
import { asRecord, asSentText, nonEmptyText, type RawRecord } from '../../engine/records/coerce';
import { type ActivationClaim, retryAfterSeconds } from './accessCode';
import type { CatalogBot } from './botCatalog';
import { catalogGeneration, resetBotCatalog } from './loadBotCatalog';

export interface CodeActivation {
  status: 'active' | 'pending_confirm';
  provider: string;
  botId: string | null;
  grantId: string | null;
  /** Set if the code was a room link. */
  roomId: string | null;
  redirectPath: string | null;
}

export type ActivationFailure =
  'network' | 'rate' | 'invalid' | 'removed' | 'address' | 'signin' | 'server';

export class CodeActivationError extends Error {
  constructor(
    readonly kind: ActivationFailure,
    /** Set after too many attempts only. */
    readonly retryAfterSec = 0,
    /** The masked e-mail address that the link is for. Set for the kind `address` only. */
    readonly address = '',
  ) {
    super(kind);
  }
}

const states: Record<string, CodeActivation['status']> = {
  active: 'active',
  unlocked: 'active',
  pending_confirm: 'pending_confirm',
};

function getFailureKind(status: number, code: unknown): ActivationFailure {
  if (code === 'ERR_ACCESS_REMOVED') return 'removed';
  if (code === 'ERR_INVITE_PERSONAL') return 'address';
  if (status === 0 || status === 408) return 'network';
  if (status === 401) return 'signin';
  return [400, 404, 410].includes(status) ? 'invalid' : 'server';
}

/** Rejects with a `CodeActivationError`. */
async function callActivation(query: string, init?: RequestInit): Promise<RawRecord> {
  const startGeneration = catalogGeneration();
  const { ok, status, headers, body } = await fetchEngineJson(
    `/api/bots/activate-code${query}`,
    init,
  );
  if (status === 429) {
    throw new CodeActivationError('rate', retryAfterSeconds(headers?.get('retry-after') ?? null));
  }
  if (status === 401 && startGeneration === catalogGeneration()) resetBotCatalog();
  const response = asRecord(body);
  if (ok && response.ok !== false) return response;
  const kind = ok ? 'server' : getFailureKind(status, response.code);
  throw new CodeActivationError(kind, 0, asSentText(response.address));
}

function readActivation(response: RawRecord): CodeActivation | null {
  const status = states[asSentText(response.status)];
  return status
    ? {
        status,
        provider: asSentText(response.provider),
        botId: nonEmptyText(response.bot_id),
        grantId: nonEmptyText(response.grant_id),
        roomId: nonEmptyText(response.room_id),
        redirectPath: nonEmptyText(response.redirect_path),
      }
    : null;
}

/** Activates an access code. Rejects with a `CodeActivationError`. */
export async function activateAccessCode(claim: ActivationClaim): Promise<CodeActivation> {
  const { code, catalogBotId, claimId } = claim;
  const request = {
    code,
    ...(catalogBotId && { catalog_bot_id: catalogBotId }),
    claim_id: claimId,
  };
  const response = await callActivation('', {
    ...jsonInit('POST', request),
    headers: { 'idempotency-key': claimId },
  });
  const activation = readActivation(response);
  if (!activation) throw new CodeActivationError('server');
  return activation;
}

/** What the link to a room opens. */
export interface RoomPreview {
  /** Set if the user is a member of the room. */
  activation: CodeActivation | null;
  target: InviteTarget | null;
}

/** Does not join the room. Rejects with a `CodeActivationError` if the link is not for the user. */
export async function previewRoomLink(code: string): Promise<RoomPreview> {
  const response = await callActivation(`?code=${encodeURIComponent(code)}`);
  return {
    activation: readActivation(response),
    target: normalizeInviteTarget(response.room),
  };
}

/**
 * Returns the id of the user's own bot that the activation has opened, or null if it is not in
 * the catalogue yet.
 */
export function activatedBotId(
  { botId, grantId }: CodeActivation,
  bot: CatalogBot | null,
  items: CatalogBot[],
): string | null {
  const findBotId = (matches: (item: CatalogBot) => boolean) =>
    items.find((item) => item.botId !== null && matches(item))?.botId;
  return (
    botId ??
    (grantId && findBotId((item) => item.grantId === grantId)) ??
    (bot && findBotId((item) => item.catalogBotId === bot.catalogBotId)) ??
    null
  );
}
