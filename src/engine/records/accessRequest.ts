import { asRecord, asSentText, isNonBlankText, parseTime } from './coerce';
import { type LimitRecord, normalizeLimit } from './limit';

/** A request for access to a bot, or for more usage of it. */
export interface AccessRequest {
  id: string;
  /** The access that the guest already has, if any. */
  grantId: string | null;
  title: string;
  email: string | null;
  message: string | null;
  at: number | null;
  /**
   * The limit that the guest has used up. If the owner approves the request, the guest can use
   * the same amount again.
   */
  renews: LimitRecord | undefined;
}

const filled = (value: unknown) => (isNonBlankText(value) ? value : null);

export function normalizeAccessRequest(value: unknown): AccessRequest {
  const raw = asRecord(value);
  return {
    id: asSentText(raw.request_id),
    grantId: filled(raw.grant_id),
    title: asSentText(raw.listing_title),
    email: filled(raw.requester_email),
    message: filled(raw.message),
    at: parseTime(raw.created_at),
    renews: normalizeLimit(raw.renews),
  };
}
