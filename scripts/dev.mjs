import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { fstatSync } from 'node:fs';
import { join } from 'node:path';
import { installLibraries, root } from './setup.mjs';

installLibraries();
const port = process.env.PORT ?? '18899';
process.env.VITE_SANDBOX_ORIGIN = `http://sandbox.localhost:${port}`;
const { build, createServer } = await import('vite');

let engine = null;
/** The address that the engine prints. It lets the owner in. Empty if the engine has not started. */
let engineAddress = '';
async function stopEngine() {
  if (!engine || engine.exitCode !== null || engine.signalCode !== null) return;
  engine.kill();
  await once(engine, 'exit');
}

async function restartEngine() {
  await stopEngine();
  engine = spawn(process.execPath, [join(root, 'dist', 'engine', 'main.js')], {
    cwd: root,
    env: { ...process.env, PORT: port },
    // Hides the engine's normal output. It would print the engine's own address, which serves the
    // built client and not the development version.
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
  // If a faulty change ends the engine, the next change starts it again.
  const [message] = await Promise.race([once(engine, 'message'), once(engine, 'exit')]);
  engineAddress = message?.address ?? engineAddress;
}

/** Builds after each change of the sources. Resolves after the first build. */
async function buildAndWatch(config, onBuilt = async () => {}) {
  let restarts = Promise.resolve();
  const watcher = await build({
    configFile: join(root, config),
    logLevel: 'warn',
    build: { watch: {} },
  });
  await new Promise((resolve) => {
    watcher.on('event', async (event) => {
      if (event.code === 'ERROR') console.error(event.error.message);
      if (event.code === 'BUNDLE_END') {
        await event.result.close();
        // Restarts run one after the other, so that two quick changes do not start two engines.
        restarts = restarts.then(onBuilt);
      }
      if (event.code === 'END' || event.code === 'ERROR') restarts.then(resolve);
    });
  });
}

for (const signal of ['SIGINT', 'SIGTERM']) {
  process.on(signal, () => void stopEngine().finally(() => process.exit(0)));
}
await buildAndWatch('local-engine/sandbox/vite.config.ts');
await buildAndWatch('vite.engine.config.ts', restartEngine);
const client = await createServer({
  root,
  configFile: join(root, 'vite.config.ts'),
  server: {
    // For `localhost`, browsers first ask [::1], where another user of the computer may listen.
    host: '127.0.0.1',
    watch: { ignored: [join(root, 'dist', '**')] },
  },
});
await client.listen();
const [url] = client.resolvedUrls.local;
const { pathname, hash } = new URL(engineAddress, url);
// The code in the address lets the owner in, so it is not printed into a file.
const address = fstatSync(1).isFile() ? url : new URL(pathname + hash, url);
console.log(`Tolva is ready: ${address}`);
