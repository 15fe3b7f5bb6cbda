import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { installLibraries, root, run } from './setup.mjs';

installLibraries();
const vite = join(root, 'node_modules', 'vite', 'bin', 'vite.js');
run(process.execPath, [vite, 'build', '-c', 'vite.engine.config.ts', '--logLevel', 'warn']);
const engine = spawn(process.execPath, [join(root, 'dist', 'engine', 'main.js')], {
  cwd: root,
  stdio: 'inherit',
});
const client = spawn(process.execPath, [vite], { cwd: root, stdio: 'inherit' });
const stop = () => {
  engine.kill();
  client.kill();
};
process.on('SIGINT', stop);
process.on('SIGTERM', stop);
engine.on('exit', stop);
client.on('exit', stop);
