/*
 * Checks the command line, the manifest file and the key before a runner may call a service. The
 * checks build on each other: the place of the file, its hash, its content, the host of the key,
 * and only then the key itself from the environment. Any mismatch throws, so a result always holds
 * a manifest that passed them all.
 */
import { readFile, realpath } from 'node:fs/promises';
import { dirname } from 'node:path';
import { parseArgs } from 'node:util';
import type { ConnectorMintManifest } from '../../../src/engine/connectors/types';
import { hashSha256, parseManifest } from './manifest';

const options = {
  'allowed-root': { type: 'string' },
  manifest: { type: 'string' },
  'manifest-sha256': { type: 'string' },
  'cred-host': { type: 'string' },
} as const;

/** Reads the service's key from the one environment variable that the manifest names. */
function readCredential({ auth }: ConnectorMintManifest, env: NodeJS.ProcessEnv) {
  if (!auth.envName) return undefined;
  const credential = env[auth.envName]?.trim();
  if (!credential || credential.startsWith('vault:')) {
    throw new Error(`The key is missing: ${auth.envName} is empty.`);
  }
  // Only visible ASCII characters pass, so the key fits into an HTTP header. Spaces around it are
  // already trimmed.
  if (!/^[\x21-\x7e]+$/.test(credential)) {
    throw new Error('The key contains a space or a character that no key has. Copy it again.');
  }
  return credential;
}

/**
 * Loads the manifest with which this program (`runner.ts`) was started. Throws if the manifest
 * has changed since the user connected the service.
 */
export async function prepareRunner(args: string[], env: NodeJS.ProcessEnv) {
  const { values } = parseArgs({ args, options });
  const { 'allowed-root': root = '', manifest: path = '' } = values;
  // Links are resolved on both sides of the comparison below, so a link in the folder that points
  // elsewhere is refused. The file has to be directly in the folder, not in a subfolder.
  const file = await realpath(path).catch(() => null);
  if (!file) throw new Error('The manifest is gone. Connect the service again.');
  if (dirname(file) !== (await realpath(root))) {
    throw new Error('The manifest is outside its folder.');
  }
  // The file is read once, so the bytes that are hashed are the same ones that are parsed.
  const content = await readFile(file);
  if (hashSha256(content) !== values['manifest-sha256']) {
    throw new Error('The manifest has changed. Connect the service again.');
  }
  const manifest = parseManifest(content.toString('utf8'));
  // A missing option is undefined and equals no host, so it is refused as well.
  if (manifest.allowedHosts[0] !== values['cred-host']) {
    throw new Error('The key belongs to another host.');
  }
  return { manifest, credential: readCredential(manifest, env) };
}
