import type { FileLink } from '../fileContext';

/** A link with the text that it stood for, which code gets back. */
export interface FoundFileLink extends FileLink {
  source: string;
}

/** In the place of each link stands its number between two private characters. */
export const fileMarker = /\ue055(\d+)\ue056/g;

const fileLink =
  /\[([^\]\n]{1,200})\]\((file:\/\/[^\s)]+)\)|<file:\/\/\/[^\s<>()"'`\\\]]+>|file:\/\/\/[^\s<>()"'`\\\]]+/g;

export const lastPart = (path: string) => path.split('/').findLast(Boolean) ?? '';

export function fileUrlPath(address: string): string | undefined {
  const encoded = /^file:\/\/[^/]*(\/.*)$/s.exec(address.trim())?.[1];
  if (!encoded) return undefined;
  let path = encoded;
  try {
    path = decodeURIComponent(encoded);
  } catch {
    // A path with a bare percent sign is meant as it stands.
  }
  return path.replace(/[?#].*$/s, '') || undefined;
}

/** Puts markers in the place of the links to local files, and lists those links. */
export function splitFileLinks(text: string): { text: string; links: FoundFileLink[] } {
  const links: FoundFileLink[] = [];
  const marked = text.replace(fileLink, (found, label?: string, target?: string) => {
    const bare = found.replace(/^<|>$/g, '');
    const tail = target || found.startsWith('<') ? '' : (/[.,;:!?]+$/.exec(bare)?.[0] ?? '');
    const path = fileUrlPath(target ?? bare.slice(0, bare.length - tail.length));
    if (!path) return found;
    const source = found.slice(0, found.length - tail.length);
    links.push({ name: label?.trim() || lastPart(path) || path, path, source });
    return `\ue055${links.length - 1}\ue056${tail}`;
  });
  return { text: marked, links };
}

export const restoreFileLinks = (code: string, links: readonly FoundFileLink[]): string =>
  code.replace(fileMarker, (_, index: string) => links[Number(index)]?.source ?? '');

/** An image written around a local file is a chip like any other link to it. */
export const unwrapFileImages = (text: string): string =>
  text.includes('\ue055')
    ? text
        .replace(/!\[[^\]\n]{0,300}\]\(\s{0,9}(\ue055\d+\ue056)\s{0,9}\)/g, '$1')
        .replace(/!(?=\ue055\d+\ue056)/g, '')
    : text;
