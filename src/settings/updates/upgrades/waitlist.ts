/*
 * Sends waitlist requests for upgrade packages and turns their answers or errors into the outcomes
 * shown to the user. The place where the user came from waits in tab storage between the banner's
 * click and the request, and the caller clears it after a success. Input is checked before
 * anything is sent, and failures are thrown as engine errors with a code that the outcome
 * functions can read.
 */
import { jsonInit } from '../../../engine/callApi';
import { fetchEngineJson } from '../../../engine/client/engineFetch';
import { csrfHeader } from '../../../engine/client/headers';
import { tabStorage } from '../../../engine/deviceStorage';
import { EngineError } from '../../../engine/errors';
import { asRecord } from '../../../engine/records/coerce';
import { isPackageId } from './catalogue';

const SOURCE_KEY = 'tolva-566-upgrade-source';
/**
 * The union type below is derived from this list, so the type and the runtime check stay in step.
 */
const SOURCES = ['settings_plan', 'offline_banner'] as const;
type UpgradeSource = (typeof SOURCES)[number];

/**
 * Returns where the user clicked to see the packages: in the banner about an offline computer, or
 * in the settings.
 */
export const storedUpgradeSource = (): UpgradeSource =>
  tabStorage.read(SOURCE_KEY) === 'offline_banner' ? 'offline_banner' : 'settings_plan';
export const saveOfflineBannerSource = (): boolean =>
  tabStorage.write(SOURCE_KEY, 'offline_banner');
export const clearUpgradeSource = (): void => tabStorage.remove(SOURCE_KEY);

export interface WaitlistResult {
  ok: true;
  /**
   * Null means the answer had no boolean here, which is different from false, a notification that
   * failed.
   */
  notified: boolean | null;
  deliveryStatus: string | null;
}

/** Checks only the format of the address, not whether it exists. */
export const isMailAddress = (text: string): boolean => {
  const address = text.trim();
  return address.length <= 254 && /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address);
};

/**
 * Status 0 marks an error raised before any HTTP request was made.
 */
const createValidationError = (code: string, message: string) => new EngineError(message, 0, code);

export async function requestUpgradeWaitlist(
  email: string,
  planId: string,
  source: UpgradeSource = 'settings_plan',
): Promise<WaitlistResult> {
  if (!isMailAddress(email)) throw createValidationError('invalid_email', 'bad email');
  if (!isPackageId(planId)) throw createValidationError('invalid_plan_id', 'bad plan');
  // The type is gone at runtime, so a value that bypassed it is caught here.
  if (!SOURCES.includes(source)) throw createValidationError('invalid_source', 'bad source');
  // The address check ignores outer spaces, so they must be removed here as well before sending.
  const init = jsonInit('POST', { email: email.trim(), planId, source });
  const { ok, status, body } = await fetchEngineJson('/api/tolva-upgrades/waitlist', {
    ...init,
    headers: csrfHeader,
  });
  if (!ok) {
    // Only 429 gets its own code, because the card answers it with a text of its own; other
    // failures share one code.
    const code = status === 429 ? 'rate_limited' : 'waitlist_unavailable';
    throw new EngineError(`HTTP ${status}`, status, code);
  }
  const { notified, delivery_status, deliveryStatus } = asRecord(body);
  // Accepts both spellings of the field and prefers the first if both are strings. Values of other
  // types are passed over, and the result is cut to 40 characters below.
  const delivery = [delivery_status, deliveryStatus].find((value) => typeof value === 'string');
  return {
    ok: true,
    notified: typeof notified === 'boolean' ? notified : null,
    deliveryStatus: delivery?.slice(0, 40) ?? null,
  };
}

export type WaitlistOutcome = 'sent' | 'not_sent' | 'rate_limited' | 'saved';

/**
 * The record type forces a text for each outcome, so a new outcome without one doesn't compile.
 */
export const OUTCOME_TEXTS: Record<WaitlistOutcome, string> = {
  sent: 'Заявка отправлена команде Tolva. Мы ответим на указанную почту.',
  not_sent: 'Заявка сохранена, но уведомление не отправилось — повторите позже',
  rate_limited: 'Заявка уже отправлена недавно',
  saved: 'Заявка принята. Напишем на почту, когда откроем доступ.',
};

export function waitlistOutcome({
  notified,
  deliveryStatus,
}: Pick<WaitlistResult, 'notified' | 'deliveryStatus'>): WaitlistOutcome {
  // The rate limit must be tested first: with notified null or false the last line would otherwise
  // turn it into not_sent.
  if (deliveryStatus === 'rate_limited') return 'rate_limited';
  if (notified === null && deliveryStatus === null) return 'saved';
  // Success needs the status "sent" and no explicit denial. For example, null with "sent" is sent,
  // but true with a null status is not_sent.
  return notified === false || deliveryStatus !== 'sent' ? 'not_sent' : 'sent';
}

/**
 * Null tells the card that it has no text for this failure, so it shows the general error in the
 * form instead.
 */
export const waitlistErrorOutcome = (failure: unknown): WaitlistOutcome | null =>
  failure instanceof EngineError && (failure.status === 429 || failure.code === 'rate_limited')
    ? 'rate_limited'
    : null;
