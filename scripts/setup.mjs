// Runs before any package is installed, so it may import only Node's own modules.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = join(dirname(fileURLToPath(import.meta.url)), '..');

const [major, minor] = process.versions.node.split('.').map(Number);
const isSupported = major === 20 ? minor >= 19 : major > 22 || (major === 22 && minor >= 12);
if (!isSupported) {
  console.error(
    `Tolva needs Node.js 22.12 or newer, or version 20 from 20.19 on. This is ${process.version}.`,
  );
  process.exit(1);
}

/** Runs a program, and exits if the program fails. */
export function run(command, args, options = {}) {
  const { error, status } = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options });
  if (error) console.error(`${command} could not be started: ${error.message}`);
  if (status !== 0) process.exit(status ?? 1);
}

const markFile = join(root, 'node_modules', '.tolva-lock');

/**
 * Describes installed packages. They belong to one system, but every version of Node can use them.
 */
export function createPackagesMark(platform = process.platform, arch = process.arch) {
  const lock = readFileSync(join(root, 'package-lock.json'));
  return `${createHash('sha256').update(lock).digest('hex')} ${platform} ${arch}`;
}

/** Installs the packages if they are missing, out of date or those of another system. */
export function installLibraries() {
  const mark = createPackagesMark();
  if (existsSync(markFile) && readFileSync(markFile, 'utf8') === mark) return;
  console.log('Installing packages …');
  // On Windows, npm is a batch file, which only a shell can start.
  run('npm ci --no-audit --no-fund --loglevel=error', [], { shell: true });
  writeFileSync(markFile, mark);
}
