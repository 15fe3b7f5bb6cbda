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

/** Creates a unique id for a message, an upload or a submitted widget. */
export function newId(): string {
  // `crypto.randomUUID` is missing on pages served over plain http, for example in a home
  // network.
  if (typeof crypto !== 'undefined' && typeof crypto.randomUUID === 'function') {
    return crypto.randomUUID();
  }
  return `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 14)}`;
}
