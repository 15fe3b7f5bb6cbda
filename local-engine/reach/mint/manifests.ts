import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { isPosixAbsPath, isWindowsAbsPath } from '../../../src/engine/connectors/absolutePaths';
import { mintManifestPath, mintRunnerArgs } from '../../../src/engine/connectors/mintRunner';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import type { Setup } from '../connectors/servers';

const MAX_MANIFEST = 64 * 1024;

/** Where the runner lies and where it finds the manifests of this account; null where one of the
 * two has a name that cannot stand in its arguments. */
export function findMintPlace({ settings, accountId }: Workspace) {
  const { runnerPath } = settings;
  const allowedRoot = resolve(join(settings.dataFolder, 'mint-manifests', accountId));
  const isPlain = [isPosixAbsPath, isWindowsAbsPath].some(
    (is) => is(runnerPath) && is(allowedRoot),
  );
  return isPlain && existsSync(runnerPath) ? { runnerPath, allowedRoot } : null;
}

/** Whether a server is such a runner: it can do nothing but read. */
export const isMintRunner = ({ settings }: Workspace, setup: Setup | null): boolean =>
  setup?.type === 'stdio' &&
  setup.args[0] === settings.runnerPath &&
  setup.args.some((arg) => arg.startsWith('--manifest-sha256='));

interface SentManifest {
  serviceId: string;
  manifestJson: string;
  /** What the client has reckoned; absent where it leaves that to the engine. */
  manifestSha256?: string;
  credHost?: string;
}

const refuse = (text: string) => new Refusal(400, 'bad_manifest', text);

async function readSent({ serviceId, manifestJson, ...sent }: SentManifest) {
  // Its library is large, and nothing else of the engine needs it.
  const { digestOf, readManifest } = await import('./manifest');
  const manifestSha256 = digestOf(manifestJson);
  const manifest = (() => {
    try {
      return readManifest(manifestJson);
    } catch (error) {
      throw refuse((error as Error).message);
    }
  })();
  const [credHost = ''] = manifest.allowedHosts;
  const isAsSent =
    manifest.serviceId === serviceId &&
    (sent.manifestSha256 ?? manifestSha256) === manifestSha256 &&
    (sent.credHost ?? credHost) === credHost;
  if (!isAsSent) throw refuse('The manifest is not the one that was announced.');
  return { serviceId, manifestSha256, credHost };
}

/** Puts a manifest where the runner finds it, and tells how the runner is started with it. */
export async function writeManifest(w: Workspace, sent: SentManifest) {
  const place = findMintPlace(w);
  if (!place) {
    throw new Refusal(503, 'mint_not_ready', 'This engine cannot run read-only templates.');
  }
  const { runnerPath, allowedRoot } = place;
  const facts = await readSent(sent);
  const manifestPath = mintManifestPath(allowedRoot, facts.serviceId);
  await mkdir(allowedRoot, { recursive: true, mode: 0o700 });
  await w.files.writeTo(manifestPath, Buffer.from(sent.manifestJson), MAX_MANIFEST);
  return {
    ok: true,
    ...facts,
    manifestPath,
    runnerPath,
    allowedRoot,
    command: 'node',
    args: mintRunnerArgs(runnerPath, allowedRoot, facts),
    // The key comes from the vault when the server is registered.
    env: {},
  };
}
