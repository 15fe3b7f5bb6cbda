// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { fetchUpdateStatus, normalizeUpdateStatus, safeUpdateLink } from './updateStatus';

beforeEach(() => {
  localStorage.clear();
  vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
});

afterEach(() => {
  vi.unstubAllEnvs();
});

// The last two columns are the expected phase and updateAvailable. They can disagree: a critical
// severity alone makes an update available while its phase stays 'unknown'. The version '<3>' is
// discarded, which leaves nothing to compare.
it.each([
  ['no fields', {}, 'unknown', false],
  ['only a critical severity', { severity: 'critical' }, 'unknown', true],
  ['the same version', { ok: true, currentVersion: '2', latestVersion: '2' }, 'current', false],
  [
    'the same version but no confirmation',
    { currentVersion: '2', latestVersion: '2' },
    'unknown',
    false,
  ],
  ['a newer version', { ok: true, currentVersion: '2', latestVersion: '3' }, 'available', true],
  [
    'an invalid latest version',
    { ok: true, currentVersion: '2', latestVersion: '<3>' },
    'unknown',
    false,
  ],
  ['a download in progress', { phase: 'downloading', progress: 140 }, 'downloading', true],
  ['a mandatory update policy', { policy: { severity: 'mandatory' } }, 'available', true],
])('reads the update status from a response with %s', (_, answer, phase, updateAvailable) => {
  expect(normalizeUpdateStatus(answer)).toMatchObject({ phase, updateAvailable });
});

it('requires an update when the engine responds with 426', async () => {
  // The first body is not JSON. On an error status it is read as null, so the mandatory result
  // comes from the code 426 alone.
  stubFetch({ status: 426, body: '<html>' }, { status: 500 });
  expect(await fetchUpdateStatus()).toMatchObject({ severity: 'mandatory', phase: 'available' });
  await expect(fetchUpdateStatus()).rejects.toThrow('Update status HTTP 500');
});

// A cloud link may use another port but not plain http. The last link has 2049 characters, one
// more than allowed.
it.each([
  ['/updates/app.pkg', 'https://tolva.test/updates/app.pkg'],
  ['https://cloud.example:8443/app.pkg', 'https://cloud.example:8443/app.pkg'],
  ['http://cloud.example/app.pkg', null],
  ['https://elsewhere.test/app.pkg', null],
  ['javascript:alert(1)', null],
  [`/${'a'.repeat(2048)}`, null],
])('accepts the installer link %s only on a trusted HTTPS host', (link, safe) => {
  // The page is passed explicitly, so the result does not depend on the address of the test
  // environment.
  expect(safeUpdateLink(link, 'https://tolva.test')).toBe(safe);
});
