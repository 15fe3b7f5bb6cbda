// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { createTestNative, type TestResponse } from '../testNative';
import { createSecureStorage } from './secureStorage';
import { verifyServerEndpoint } from './verifyServerEndpoint';

const origin = 'https://desk.example.org';
/**
 * As a `Uint8Array`, this body is sent by the test native as raw bytes, not as JSON, so parsing it
 * throws.
 */
const page = { body: Uint8Array.from('<html>', (letter) => letter.charCodeAt(0)) };
const brand = { body: { brand: { name: 'Desk' } } };
const session = { body: { kind: 'session' } };
/**
 * `Tolva` is the name the check falls back to when the brand is unreadable.
 */
const [desk, unnamed] = ['Desk', 'Tolva'].map((brandName) => ({ ok: true, brandName }));

it.each<[string, Record<string, TestResponse>, object]>([
  ['all answers', { brand, session }, { ...desk, authenticated: true }],
  ['a page as its brand', { brand: page, session }, { ...unnamed, authenticated: true }],
  ['a page as the session', { brand, session: page }, { ...desk, authenticated: false }],
  ['an error', { health: { status: 503 } }, { ok: false, errorCode: 'HTTP_503' }],
])('checks a server with %s', async (_, answers, check) => {
  // The last path segment selects the answer, so `/api/auth/session` gets `session`. A missing
  // entry becomes `{}`, which the test native answers with status 200.
  const { native } = createTestNative(({ url }) => answers[url.split('/').at(-1) ?? ''] ?? {});
  const storage = createSecureStorage(native.plugin);
  // Without a stored credential the session request would be skipped, and `authenticated` would
  // stay false.
  await storage.setDeviceCredential(origin, 'a-long-enough-token', {});
  expect(await verifyServerEndpoint(native.http, storage, origin)).toMatchObject(check);
});
