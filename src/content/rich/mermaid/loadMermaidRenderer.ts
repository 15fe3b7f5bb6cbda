import { loadOnce } from '../../../engine/loading/loadOnce';

/** The renderer of diagrams; it loads with the first one. */
export const loadMermaidRenderer = loadOnce(() => import('./renderMermaid')).load;
