import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { isPosixAbsPath, isWindowsAbsPath } from '../../../src/engine/connectors/absolutePaths';
import { mintManifestPath, mintRunnerArgs } from '../../../src/engine/connectors/mintRunner';
import { ApiError } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import type { Setup } from '../connectors/mcpServers';

const MAX_MANIFEST_BYTES = 64 * 1024;

/**
 * Returns the path of the program that runs services from their manifests (`runner.ts`), and the
 * account's folder for manifests. Returns null if the program is missing, or if one of the paths
 * has characters that cannot be passed to it.
 */
export function findRunnerPaths({ settings, accountId }: Workspace) {
  const { runnerPath } = settings;
  const allowedRoot = resolve(join(settings.dataFolder, 'mint-manifests', accountId));
  const isPlain = [isPosixAbsPath, isWindowsAbsPath].some(
    (is) => is(runnerPath) && is(allowedRoot),
  );
  return isPlain && existsSync(runnerPath) ? { runnerPath, allowedRoot } : null;
}

export const isMintRunner = ({ settings }: Workspace, setup: Setup | null): boolean =>
  setup?.type === 'stdio' &&
  setup.args[0] === settings.runnerPath &&
  setup.args.some((arg) => arg.startsWith('--manifest-sha256='));

interface ManifestUpload {
  serviceId: string;
  manifestJson: string;
  /** The hash that the client expects. If given, it must match `manifestJson`. */
  manifestSha256?: string;
  credHost?: string;
}

const refuse = (text: string) => new ApiError(400, 'bad_manifest', text);

async function checkUpload({ serviceId, manifestJson, ...sent }: ManifestUpload) {
  // Loaded on demand, because its JSON schema library is large.
  const { hashSha256, parseManifest } = await import('./manifest');
  const manifestSha256 = hashSha256(manifestJson);
  const manifest = (() => {
    try {
      return parseManifest(manifestJson);
    } catch (error) {
      throw refuse((error as Error).message);
    }
  })();
  const [credHost = ''] = manifest.allowedHosts;
  const isConsistent =
    manifest.serviceId === serviceId &&
    (sent.manifestSha256 ?? manifestSha256) === manifestSha256 &&
    (sent.credHost ?? credHost) === credHost;
  if (!isConsistent) throw refuse('The manifest is not the one that was announced.');
  return { serviceId, manifestSha256, credHost };
}

/** Saves a manifest and returns the command that runs its service as an MCP server. */
export async function writeManifest(w: Workspace, sent: ManifestUpload) {
  const paths = findRunnerPaths(w);
  if (!paths) {
    throw new ApiError(503, 'mint_not_ready', 'This engine cannot run read-only templates.');
  }
  const { runnerPath, allowedRoot } = paths;
  const manifestInfo = await checkUpload(sent);
  const manifestPath = mintManifestPath(allowedRoot, manifestInfo.serviceId);
  await mkdir(allowedRoot, { recursive: true, mode: 0o700 });
  await w.files.writeTo(manifestPath, Buffer.from(sent.manifestJson), MAX_MANIFEST_BYTES);
  return {
    ok: true,
    ...manifestInfo,
    manifestPath,
    runnerPath,
    allowedRoot,
    command: 'node',
    args: mintRunnerArgs(runnerPath, allowedRoot, manifestInfo),
    // The client adds the key from the vault when it registers the server.
    env: {},
  };
}
