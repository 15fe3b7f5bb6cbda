import { waitForFirstScreen } from '../../engine/loading/firstScreen';
import { loadOnce } from '../../engine/loading/loadOnce';
import { loadWithRetry } from '../../engine/loading/loadWithRetry';

const chatMarkdown = loadOnce(() => import('./ChatMarkdownSeq59'));
const helpers = loadOnce(() => import('./copy/markdownToClipboard'));
const completion = loadOnce(() => import('./text/completeMarkdown'));

export const loadChatMarkdown = chatMarkdown.load;
export const chatMarkdownIfLoaded = chatMarkdown.ifLoaded;
export const loadMarkdownHelpers = helpers.load;
export const markdownHelpersIfLoaded = helpers.ifLoaded;
export const loadMarkdownCompletion = completion.load;
export const markdownCompletionIfLoaded = completion.ifLoaded;

/** Loads the Markdown renderer before the first message arrives. */
export function preloadMarkdown(): void {
  loadChatMarkdown().catch(() => undefined);
  // Only streamed text needs this module, and streaming starts after the first screen.
  void waitForFirstScreen().then(() => loadWithRetry(loadMarkdownCompletion));
  void waitForFirstScreen()
    .then(loadMarkdownHelpers)
    .catch(() => undefined);
}
