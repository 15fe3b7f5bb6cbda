import { loadOnce } from '../../../engine/loading/loadOnce';

/** Loaded on demand, because few tables are ever sorted. */
export const lazySort = loadOnce(() => import('./sort'));
