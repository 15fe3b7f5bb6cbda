// Runs before any package is installed, so it may import only Node's own modules.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = join(dirname(fileURLToPath(import.meta.url)), '..');

/** Runs a program, and exits if the program fails. */
export function run(command, args, options = {}) {
  const result = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options });
  if (result.status !== 0) process.exit(result.status ?? 1);
}

/** Installs the packages if they are missing or if the lock file has changed. */
export function installLibraries() {
  if (Number(process.versions.node.split('.')[0]) < 20) {
    console.error(`Tolva needs Node.js 20 or newer. This is ${process.version}.`);
    process.exit(1);
  }
  const lockHash = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  const hashFile = join(root, 'node_modules', '.tolva-lock');
  if (existsSync(hashFile) && readFileSync(hashFile, 'utf8') === lockHash) return;
  console.log('Installing packages …');
  run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error']);
  writeFileSync(hashFile, lockHash);
}
