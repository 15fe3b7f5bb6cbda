import { oneOf } from '../../engine/records/coerce';
import type { Invitation } from '../../engine/records/invitation';
import { randomId } from '../../engine/sharingFetch';
import { type HistoryScope, isHistoryShared } from '../shareSettings';

/** The same for every attempt at one code, so that none of them counts twice. */
export const newClaimId = (): string => `clm_${randomId()}`;

export const redeemBody = (code: string, claimId: string, scope: HistoryScope | null) => ({
  ...(/^TLV-/i.test(code) ? { code } : { token: code }),
  claim_id: claimId,
  ...(scope && { history_scope: scope }),
});

const scopes = ['full_history', 'profile_only', 'fresh_only', 'recent_50'] as const;

export const invitedScope = ({ terms }: Invitation): HistoryScope | undefined =>
  oneOf(terms.history, scopes);

/** The invitation as it is with the history that the guest has chosen. */
export function withHistoryScope(invitation: Invitation, scope: HistoryScope | null): Invitation {
  if (!scope) return invitation;
  const hasNoLogs = !isHistoryShared(scope) && { hasLogs: false };
  return { ...invitation, terms: { ...invitation.terms, history: scope, ...hasNoLogs } };
}

/** What a guest may take along from Telegram; the last fifty messages only where they are offered. */
export const telegramScopes = (invitation: Invitation): HistoryScope[] => [
  ...(invitedScope(invitation) === 'recent_50' ? (['recent_50'] as const) : []),
  'full_history',
  'profile_only',
  'fresh_only',
];
