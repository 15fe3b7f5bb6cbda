import { loadOnce } from '../../../engine/loading/loadOnce';

/** Few tables are ever sorted. */
export const sorting = loadOnce(() => import('./sort'));
