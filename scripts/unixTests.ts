import { readdirSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';

/** Programs that Windows does not have, and the test helpers that start them. */
const unixPrograms = /#![/$]|spawn\('(?:sh|sleep)'|\/(?:sshHost|simulateTailscale|httpsProxy)'/;

/** Returns patterns for the test files in the folder that cannot run on this system. */
export function findUnixTests(folder: string): string[] {
  if (process.platform !== 'win32') return [];
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.(?:test|spec)\.ts$/.test(file))
    .filter((file) => unixPrograms.test(readFileSync(join(folder, file), 'utf8')))
    .map((file) => `**/${file.replaceAll(sep, '/')}`);
}
