import { newUuid } from '../../engine/newUuid';
import { oneOf } from '../../engine/records/coerce';
import type { Invitation } from '../../engine/records/invitation';
import { type HistoryScope, isHistoryShared } from '../shareSettings';

/**
 * Creates the id of an attempt to redeem a code. Repeated attempts send the same id, so that the
 * engine counts them once.
 */
export const newClaimId = (): string => `clm_${newUuid()}`;

export const redeemBody = (code: string, claimId: string, scope: HistoryScope | null) => ({
  ...(/^TLV-/i.test(code) ? { code } : { token: code }),
  claim_id: claimId,
  ...(scope && { history_scope: scope }),
});

const scopes = ['full_history', 'profile_only', 'fresh_only', 'recent_50'] as const;

export const getInvitedScope = ({ terms }: Invitation): HistoryScope | undefined =>
  oneOf(terms.history, scopes);

/** Returns the invitation with the history scope that the guest has selected. */
export function withHistoryScope(invitation: Invitation, scope: HistoryScope | null): Invitation {
  if (!scope) return invitation;
  const hasNoLogs = !isHistoryShared(scope) && { hasLogs: false };
  return { ...invitation, terms: { ...invitation.terms, history: scope, ...hasNoLogs } };
}

/**
 * Returns the history scopes that the guest can select. The last 50 messages are only available
 * if the invitation offers them.
 */
export const telegramScopes = (invitation: Invitation): HistoryScope[] => [
  ...(getInvitedScope(invitation) === 'recent_50' ? (['recent_50'] as const) : []),
  'full_history',
  'profile_only',
  'fresh_only',
];
