import { buildAll } from './build/release.mjs';
import { installLibraries } from './setup.mjs';

const port = process.env.PORT || 18899;
const isTaken = await fetch(`http://127.0.0.1:${port}/`).then(
  () => true,
  () => false,
);
if (isTaken) {
  console.log(`Something answers at http://127.0.0.1:${port} already, most likely Tolva.`);
  console.log('Open it there, or end it first, or choose another address with PORT.');
  process.exit(1);
}
installLibraries();
await buildAll();
// In the same process, so that both end together.
await import('../dist/engine/main.js');
