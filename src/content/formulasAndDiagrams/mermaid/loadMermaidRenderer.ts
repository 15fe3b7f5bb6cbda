import { loadOnce } from '../../../engine/loading/loadOnce';

/** Loads the Mermaid renderer on first use. */
export const loadMermaidRenderer = loadOnce(() => import('./renderMermaid')).load;
