// @vitest-environment jsdom
import { createHash } from 'node:crypto';
import { expect, it } from 'vitest';
import { createRequestCore } from '../../engine/client/requestCore';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { findStepUpDigest, stepUpActionDigest } from './stepUp';

const client = createRequestCore(() => {});

it('requires a confirmation only while the account has a valid passkey', async () => {
  const old = { id: '1', credentialId: '1', revokedAt: '2026-01-01' };
  // Neither item in the first answer counts: one passkey is revoked, the other has no credential
  // id. The second answer adds a copy with revokedAt null, which is enough to make a confirmation
  // necessary.
  stubFetch(
    { body: { items: [old, { id: 'no credential' }] } },
    { body: { items: [old, { ...old, revokedAt: null }] } },
  );
  const context = { botId: 'b', target: 'full' };
  expect(await findStepUpDigest(client, 'access_all', context)).toBeNull();
  // Key order matters, because the hash covers the exact JSON text: action comes first, then
  // context.
  const text = '{"action":"access_all","context":{"botId":"b","target":"full"}}';
  const digest = createHash('sha256').update(text).digest('hex');
  expect(await findStepUpDigest(client, 'access_all', context)).toBe(digest);
  // Without a context, JSON.stringify drops the undefined key, so the hashed text is
  // {"action":"login"}.
  expect(stepUpActionDigest('login')).not.toBe(digest);
});
