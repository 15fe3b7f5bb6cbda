import { loadOnce } from '../../engine/loading/loadOnce';

/** The verbs of both stores, which the first conversation does not need. */
export const laterVerbs = loadOnce(() => import('./verbs'));
