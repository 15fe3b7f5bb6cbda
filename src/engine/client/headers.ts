/** Markers agreed with the engine; it refuses the guarded calls without them. */
export const csrfHeader = { 'X-Tolva-CSRF': '1' };
export const deleteConfirmHeader = { 'X-Tolva-Delete-Confirm': '2-step' };

/** What a passkey confirmation gives for one guarded call. */
export interface StepUpGrant {
  token: string;
  digest: string;
}

export function stepUpHeaders(grant?: StepUpGrant | null): Record<string, string> {
  if (!grant) return {};
  return { 'x-tolva-step-up-token': grant.token, 'x-tolva-step-up-digest': grant.digest };
}

/** A new unique id for a send, an upload or a submitted widget. */
export function newId(): string {
  // Browsers offer randomUUID only on secure pages, not on plain http in a home network.
  if (typeof crypto !== 'undefined' && typeof crypto.randomUUID === 'function') {
    return crypto.randomUUID();
  }
  return `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 14)}`;
}
