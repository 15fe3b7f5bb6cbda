import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Hono } from 'hono';
import { compareVersions } from '../../src/engine/compareVersions';
import { RELEASE } from '../../src/engine/release';
import { asFields, textIn } from '../base/http/input';
import type { ApiEnv, Engine } from '../context';

/** Who publishes releases says there which is the newest. Without that file nobody knows. */
const FILE = join('updates', 'tolva', 'version.json');

async function readPublished({ settings }: Engine): Promise<Record<string, unknown>> {
  try {
    return asFields(JSON.parse(await readFile(join(settings.clientFolder, FILE), 'utf8')));
  } catch {
    return {};
  }
}

/** What is known of newer releases. An older one is no news. */
async function describeUpdates(engine: Engine) {
  const published = await readPublished(engine);
  const latest = textIn(published, 'version').replace(/^v/i, '');
  const oldest = textIn(published, 'minSupportedVersion');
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
  // News come with the release, as a file beside the client. The engine has none of its own.
  .get('/announcements', (c) => c.json({ cards: [] }));
