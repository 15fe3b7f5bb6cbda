import { whenFirstScreenStands } from '../../engine/loading/firstScreen';
import { loadOnce } from '../../engine/loading/loadOnce';

const chatMarkdown = loadOnce(() => import('./ChatMarkdownSeq59'));
const helpers = loadOnce(() => import('./copy/markdownToClipboard'));

export const loadChatMarkdown = chatMarkdown.load;
export const chatMarkdownIfLoaded = chatMarkdown.ifLoaded;
export const loadMarkdownHelpers = helpers.load;
export const markdownHelpersIfLoaded = helpers.ifLoaded;

/** Gets the formatting of messages ready before the first message arrives. */
export function preloadMarkdown(): void {
  loadChatMarkdown().catch(() => undefined);
  void whenFirstScreenStands()
    .then(loadMarkdownHelpers)
    .catch(() => undefined);
}
