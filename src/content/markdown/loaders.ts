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
export const loadCompletion = completion.load;
export const completionIfLoaded = completion.ifLoaded;

/** Gets the formatting of messages ready before the first message arrives. */
export function preloadMarkdown(): void {
  loadChatMarkdown().catch(() => undefined);
  // No text grows before the first screen stands: what tells of new pieces comes in the same file.
  void waitForFirstScreen().then(() => loadWithRetry(loadCompletion));
  void waitForFirstScreen()
    .then(loadMarkdownHelpers)
    .catch(() => undefined);
}
