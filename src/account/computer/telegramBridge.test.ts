/*
 * Runs one crowded engine answer and one with a stale pairing through the status normalizer, and
 * checks the limits, defaults and filters it applies.
 */
import { expect, it } from 'vitest';
import { normalizeTelegramBridgeStatus } from './telegramBridge';

const soon = () => new Date(Date.now() + 60_000).toISOString();

it('normalizes the status of the Telegram bridge', () => {
  const device = (id: string, change = {}) => ({ device_id: id, status: 'online', ...change });
  const gone = { revoked_at: '2026-01-01' };
  const status = normalizeTelegramBridgeStatus({
    devices: [device('a', gone), device('b', { name: 'Bed\nroom' }), device('c', gone), 'x'],
    active_jobs_count: 5000,
    pairing: { expires_at: soon() },
    status: 'disconnected',
    scope: 'everything',
  });
  // The open pairing turns "disconnected" into "pending", and 5000 jobs are capped at 999.
  expect(status).toMatchObject({ status: 'pending', activeJobs: 999, scope: 'full_history' });
  // The revoked a and c and the non-record 'x' drop out, which leaves b alone and therefore
  // primary.
  expect(status.devices).toMatchObject([{ id: 'b', name: 'Bed room', isPrimary: true }]);
  const late = { status: 'disconnected', pairing: { expires_at: '2020-01-01' } };
  expect(normalizeTelegramBridgeStatus(late).status).toBe('disconnected');
});
