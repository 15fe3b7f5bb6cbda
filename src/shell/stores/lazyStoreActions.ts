import { loadOnce } from '../../engine/loading/loadOnce';

/** The actions of both stores, which load after the first screen. */
export const lazyStoreActions = loadOnce(() => import('./storeActions'));
