import { asRecord, asSentText, isFilledText, parseTime } from './coerce';
import { type LimitRecord, normalizeLimit } from './limit';

/** Somebody asks an owner for access to a bot, or for more of it. */
export interface AccessRequest {
  id: string;
  /** What the guest has already. */
  grantId: string | null;
  title: string;
  email: string | null;
  message: string | null;
  at: number | null;
  /** What the guest may use up once more with a yes, where everything is used up. */
  renews: LimitRecord | undefined;
}

const filled = (value: unknown) => (isFilledText(value) ? value : null);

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
