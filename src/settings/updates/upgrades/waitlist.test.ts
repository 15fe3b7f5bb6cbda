/*
 * Pins down how the two delivery fields of an answer combine into one outcome, including the cases
 * where either is null.
 */
import { expect, it } from 'vitest';
import { waitlistOutcome } from './waitlist';

it.each([
  [true, null, 'not_sent'],
  [null, null, 'saved'],
  [true, 'sent', 'sent'],
  [false, 'sent', 'not_sent'],
  [null, 'rate_limited', 'rate_limited'],
])(
  'with notified = %s and delivery status %s, the outcome of a request is "%s"',
  (notified, deliveryStatus, outcome) => {
    expect(waitlistOutcome({ notified, deliveryStatus })).toBe(outcome);
  },
);
