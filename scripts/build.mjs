/*
 * Installs the libraries, builds everything, then runs the first-screen check with the same Node.
 */
import { join } from 'node:path';
import { buildAll } from './build/release.mjs';
import { installLibraries, root, run } from './setup.mjs';

installLibraries();
await buildAll();
run(process.execPath, [join(root, 'scripts', 'checks', 'firstScreen.mjs')]);
