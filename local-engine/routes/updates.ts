import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Hono } from 'hono';
import { compareVersions } from '../../src/engine/compareVersions';
import { RELEASE } from '../../src/engine/release';
import { asFields, getText } from '../base/http/input';
import type { ApiEnv, Engine } from '../context';

/** The publisher of releases puts this file beside the client. Without it no update is known. */
const VERSION_FILE = join('updates', 'tolva', 'version.json');

async function readLatestVersion({ settings }: Engine): Promise<Record<string, unknown>> {
  try {
    return asFields(JSON.parse(await readFile(join(settings.clientFolder, VERSION_FILE), 'utf8')));
  } catch {
    return {};
  }
}

/** A published version that is older than the running one is ignored. */
async function describeUpdates(engine: Engine) {
  const published = await readLatestVersion(engine);
  const latest = getText(published, 'version').replace(/^v/i, '');
  const oldest = getText(published, 'minSupportedVersion');
  const isOld = compareVersions(RELEASE.version, latest || '0') < 0;
  const isTooOld = oldest !== '' && compareVersions(RELEASE.version, oldest) < 0;
  return {
    ok: true,
    currentVersion: RELEASE.version,
    tolvaVersion: RELEASE.version,
    buildNumber: RELEASE.build,
    engineVersion: RELEASE.engine,
    ...(latest && { latestVersion: isOld ? latest : RELEASE.version }),
    ...(isOld && { updateAvailable: true, downloadUrl: published.downloadUrl }),
    ...(isOld && published.severity === 'critical' && { severity: 'critical' }),
    ...(isTooOld && { severity: 'mandatory', minSupportedVersion: oldest }),
  };
}

export const updates = new Hono<ApiEnv>()
  .get('/tolva-updates/status', async (c) => c.json(await describeUpdates(c.var.workspace)))
  // Announcements come with the release, as a file beside the client. The engine has none of its
  // own.
  .get('/announcements', (c) => c.json({ cards: [] }));
