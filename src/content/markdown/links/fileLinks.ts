import type { FileLink } from '../fileContext';

/** A file link with its Markdown source, which is restored in code blocks. */
export interface FoundFileLink extends FileLink {
  source: string;
}

/**
 * The marker that replaces a file link in the text: its index between two private-use characters.
 */
export const fileMarker = /\ue055(\d+)\ue056/g;

const fileLinkPattern =
  /\[([^\]\n]{1,200})\]\((file:\/\/[^\s)]+)\)|<file:\/\/\/[^\s<>()"'`\\\]]+>|file:\/\/\/[^\s<>()"'`\\\]]+/g;

export const getFileName = (path: string) => path.split('/').findLast(Boolean) ?? '';

export function fileUrlPath(address: string): string | undefined {
  const encoded = /^file:\/\/[^/]*(\/.*)$/s.exec(address.trim())?.[1];
  if (!encoded) return undefined;
  let path = encoded;
  try {
    path = decodeURIComponent(encoded);
  } catch {
    // Decoding fails if the path contains a literal percent sign. Such a path is not encoded, so
    // it is used as it is.
  }
  return path.replace(/[?#].*$/s, '') || undefined;
}

/** Replaces the links to local files with markers and returns the links. */
export function splitFileLinks(text: string): { text: string; links: FoundFileLink[] } {
  const links: FoundFileLink[] = [];
  const textWithMarkers = text.replace(
    fileLinkPattern,
    (found, label?: string, target?: string) => {
      const bare = found.replace(/^<|>$/g, '');
      const tail = target || found.startsWith('<') ? '' : (/[.,;:!?]+$/.exec(bare)?.[0] ?? '');
      const path = fileUrlPath(target ?? bare.slice(0, bare.length - tail.length));
      if (!path) return found;
      const source = found.slice(0, found.length - tail.length);
      links.push({ name: label?.trim() || getFileName(path) || path, path, source });
      return `\ue055${links.length - 1}\ue056${tail}`;
    },
  );
  return { text: textWithMarkers, links };
}

export const restoreFileLinks = (code: string, links: readonly FoundFileLink[]): string =>
  code.replace(fileMarker, (_, index: string) => links[Number(index)]?.source ?? '');

/** Removes the image syntax around file markers, so that local images become file chips too. */
export const unwrapFileImages = (text: string): string =>
  text.includes('\ue055')
    ? text
        .replace(/!\[[^\]\n]{0,300}\]\(\s{0,9}(\ue055\d+\ue056)\s{0,9}\)/g, '$1')
        .replace(/!(?=\ue055\d+\ue056)/g, '')
    : text;
