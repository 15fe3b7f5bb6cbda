import { loadOnce } from '../engine/loading/loadOnce';

/**
 * Loads the code for sending, attachments and the outbox on demand. The text field works before
 * it is loaded.
 */
export const lazyComposerModule = loadOnce(() => import('./composerModule'));
