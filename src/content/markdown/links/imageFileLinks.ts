import type { FileLink } from '../fileContext';
import { getFileName, splitFileLinks } from './fileLinks';

export const IMAGE_EXT_RE = /\.(?:png|jpe?g|webp|gif)$/i;
export const TEXT_EXT_RE = /\.(?:md|txt|json|csv|log)$/i;

/**
 * Returns up to four local images that a message links to and that are not among its attachments.
 */
export function imageFileLinks(
  text: string,
  attachments: readonly { path: string; name: string }[],
): FileLink[] {
  const shown = new Set(
    attachments.flatMap((attachment) => [
      attachment.path,
      getFileName(attachment.path),
      attachment.name,
    ]),
  );
  const images = new Map<string, FileLink>();
  for (const { name, path } of splitFileLinks(text).links) {
    const isNew = !images.has(path) && !shown.has(path) && !shown.has(getFileName(path));
    if (isNew && IMAGE_EXT_RE.test(path)) images.set(path, { name, path });
  }
  return [...images.values()].slice(0, 4);
}
