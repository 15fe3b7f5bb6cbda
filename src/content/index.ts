/**
 * The public exports of `src/content`. Markdown, syntax highlighting, formulas and diagrams load
 * on first use.
 */
export { writeClipboardText } from './clipboard';
export {
  type LinkSource,
  linkSources,
} from './markdown/copy/linkSources';
export {
  type ClipboardContent,
  writeRichClipboardLazy,
  writeRichClipboardSeq59,
} from './markdown/copy/writeRichClipboard';
export type { FileChipComponent, FileLink, FileLinkContext } from './markdown/fileContext';
export { splitFileLinks } from './markdown/links/fileLinks';
export { floatingCardPosition } from './markdown/links/floatingCardPosition';
export { HostMonogram } from './markdown/links/HostMonogram';
export { hostMonogram, urlDisplayPath } from './markdown/links/hosts';
export { imageDownloadName } from './markdown/links/imageDownloadName';
export { IMAGE_EXT_RE, imageFileLinks, TEXT_EXT_RE } from './markdown/links/imageFileLinks';
export { safeLinkUrl } from './markdown/links/safeLinkUrl';
export {
  loadMarkdownHelpers,
  markdownHelpersIfLoaded,
  preloadMarkdown,
} from './markdown/loaders';
export { MessageMarkdown, type MessageMarkdownProps } from './markdown/MessageMarkdown';
