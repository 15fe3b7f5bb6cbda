import { buildAll } from '../scripts/build/release.mjs';

/** The browser tests use the built product, so the build must match the current sources. */
export default buildAll;
