/**
 * The engine rejects some requests without these headers. Pages of other websites cannot send
 * them, which prevents CSRF.
 */
export const csrfHeader = { 'X-Tolva-CSRF': '1' };
export const deleteConfirmHeader = { 'X-Tolva-Delete-Confirm': '2-step' };

/** Proof of a passkey confirmation, valid for one protected request. */
export interface StepUpGrant {
  token: string;
  digest: string;
}

export function stepUpHeaders(grant?: StepUpGrant | null): Record<string, string> {
  if (!grant) return {};
  return { 'x-tolva-step-up-token': grant.token, 'x-tolva-step-up-digest': grant.digest };
}
