/*
 * Tests what the update status says as the published version file changes. It starts without a
 * file, then publishes an old release, a newer one and finally one that ends support for the
 * running version.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { TestEngine } from '../testEngine';

test('offers only a release that is newer than the running version', async () => {
  const tolva = await TestEngine.start();
  const folder = join(tolva.folder, 'updates', 'tolva');
  // The folder does not exist yet in a new engine.
  mkdirSync(folder, { recursive: true });
  // Replaces the file and asks again on the same engine, which shows that a new release is noticed
  // without a restart.
  const publish = async (file: object) => {
    writeFileSync(join(folder, 'version.json'), JSON.stringify(file));
    return (await tolva.call('GET', '/api/tolva-updates/status')).body;
  };
  const { body } = await tolva.call('GET', '/api/tolva-updates/status');
  const { currentVersion } = body;
  expect(body).not.toHaveProperty('latestVersion');
  const old = await publish({ version: '0.9', severity: 'critical', minSupportedVersion: '0.1' });
  // The old release counts for nothing: its severity is dropped, and the running version is given
  // as the latest.
  expect(old).toEqual({ ...body, latestVersion: currentVersion });
  // The leading "v" is expected to be gone in the answer: "v999.1" becomes "999.1".
  const news = { version: 'v999.1', severity: 'critical', downloadUrl: '/updates/tolva.zip' };
  expect(await publish(news)).toMatchObject({
    latestVersion: '999.1',
    updateAvailable: true,
    severity: 'critical',
    downloadUrl: '/updates/tolva.zip',
  });
  // The running version is below 999, so "mandatory" takes the place of the published "critical".
  const ended = await publish({ ...news, minSupportedVersion: '999' });
  expect(ended).toMatchObject({ severity: 'mandatory', minSupportedVersion: '999' });
  await tolva.remove();
});
