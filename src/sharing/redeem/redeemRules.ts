import { asRecord, isRecord, oneOf, type RawRecord } from '../../engine/records/coerce';
import { randomId } from '../../engine/sharingFetch';
import { type HistoryScope, isHistoryShared } from '../shareSettings';

/** The same for every attempt at one code, so that none of them counts twice. */
export const newClaimId = (): string => `clm_${randomId()}`;

export const redeemBody = (
  code: string,
  claimId: string,
  scope: HistoryScope | null,
): RawRecord => ({
  ...(/^TLV-/i.test(code) ? { code } : { token: code }),
  claim_id: claimId,
  ...(scope && { history_scope: scope }),
});

const scopes = ['full_history', 'profile_only', 'fresh_only', 'recent_50'] as const;

export const previewHistoryScope = (preview: RawRecord): HistoryScope | undefined =>
  oneOf(preview.history_scope, scopes) ??
  oneOf(asRecord(preview.share_contents_v3).history_scope, scopes);

/** The invitation as it is with the history that the guest has chosen. */
export function withHistoryScope(preview: RawRecord, scope: HistoryScope | null): RawRecord {
  if (!scope) return preview;
  const contents = preview.share_contents_v3;
  const isShared = isHistoryShared(scope);
  return {
    ...preview,
    history_scope: scope,
    ...(!isShared && { include_action_logs: false }),
    ...(isRecord(contents) && {
      share_contents_v3: {
        ...contents,
        history_scope: scope,
        ...(!isShared && { action_logs: false }),
      },
    }),
  };
}

/** What a guest may take along from Telegram; the last fifty messages only where they are offered. */
export const telegramScopes = (preview: RawRecord): HistoryScope[] => [
  ...(previewHistoryScope(preview) === 'recent_50' ? (['recent_50'] as const) : []),
  'full_history',
  'profile_only',
  'fresh_only',
];
