import { loadOnce } from '../engine/loading/loadOnce';

/** What works behind the composer. The field stands before it, and holds what is written. */
export const laterParts = loadOnce(() => import('./parts'));
