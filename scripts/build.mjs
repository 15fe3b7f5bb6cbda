import { join } from 'node:path';
import { buildAll, installLibraries, root, run } from './setup.mjs';

installLibraries();
buildAll();
run(process.execPath, [join(root, 'scripts', 'checks', 'firstScreen.mjs')]);
