import { buildAll } from '../scripts/build/release.mjs';

/** Journeys use the built product, so it has to be that of the present sources. */
export default buildAll;
