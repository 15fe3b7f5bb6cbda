import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { installLibraries, root, run } from './setup.mjs';

installLibraries();
const vite = join(root, 'node_modules', 'vite', 'bin', 'vite.js');
for (const config of ['vite.engine.config.ts', 'local-engine/sandbox/vite.config.ts']) {
  run(process.execPath, [vite, 'build', '-c', config, '--logLevel', 'warn']);
}
const engine = spawn(process.execPath, [join(root, 'dist', 'engine', 'main.js')], {
  cwd: root,
  stdio: 'inherit',
});
const client = spawn(process.execPath, [vite], {
  cwd: root,
  stdio: 'inherit',
  env: {
    ...process.env,
    VITE_SANDBOX_ORIGIN: `http://sandbox.localhost:${process.env.PORT ?? 18899}`,
  },
});
const stop = () => {
  engine.kill();
  client.kill();
};
process.on('SIGINT', stop);
process.on('SIGTERM', stop);
engine.on('exit', stop);
client.on('exit', stop);
