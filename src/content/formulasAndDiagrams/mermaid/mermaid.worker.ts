import { serveWorkerQueue } from '../createWorkerQueue';

// Mermaid's lazy chunks import shared code from the chunk that contains Mermaid. If that chunk
// were the worker's entry file, Safari would run it twice and return each diagram twice. The
// dynamic import keeps them separate.
import('./renderDiagram').then(({ renderDiagram }) => serveWorkerQueue(renderDiagram), reportError);
