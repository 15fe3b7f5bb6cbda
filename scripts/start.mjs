import { join } from 'node:path';
import { buildAll, installLibraries, root, run } from './setup.mjs';

installLibraries();
console.log('Building …');
buildAll();
run(process.execPath, [join(root, 'dist', 'engine', 'main.js')]);
