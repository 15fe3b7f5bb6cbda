/*
 * Turns the answer of a tool into one text for the model and a list of files for the user. Each
 * content block becomes a text with or without a file, the texts are joined by blank lines, and
 * the joined text is measured, then cleaned.
 */
import type { CallToolResult, ContentBlock } from '@modelcontextprotocol/sdk/types.js';
import { LONGEST_TEXT } from '../limited';
import { tooMuch } from './failure';

export interface ResultFile {
  name: string;
  mime: string;
  content: Uint8Array;
}

export interface Result {
  text: string;
  files: ResultFile[];
}

const ends: Record<string, string> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'audio/mpeg': 'mp3',
  'audio/wav': 'wav',
  'application/pdf': 'pdf',
};

function readBlock(block: ContentBlock, number: number): Result {
  const asFile = (data: string, mime = 'application/octet-stream', known?: string): Result => {
    // A second block of type image/png becomes "image-2.png"; a type that `ends` does not list
    // gets "bin". With `||`, an empty `known` falls back to this too, as for an address that ends
    // in a slash.
    const name = known || `${mime.split('/')[0]}-${number}.${ends[mime] ?? 'bin'}`;
    const file = { name, mime, content: Buffer.from(data, 'base64') };
    return { text: `[The user sees the file ${name}]`, files: [file] };
  };
  switch (block.type) {
    case 'text':
      return { text: block.text, files: [] };
    case 'image':
    case 'audio':
      return asFile(block.data, block.mimeType);
    case 'resource_link':
      return { text: [block.title ?? block.name, block.uri].join(': '), files: [] };
    case 'resource': {
      const { resource } = block;
      if ('text' in resource) return { text: `${resource.uri}\n${resource.text}`, files: [] };
      return asFile(resource.blob, resource.mimeType, resource.uri.split(/[/\\]/).at(-1));
    }
  }
}

/** What a tool gave, as text for the model and files for the user. `clean` takes out of the text what
 * nobody may see. */
export function readResult(
  { content, structuredContent }: CallToolResult,
  clean: (text: string) => string,
): Result {
  const parts = content.map((block, index) => readBlock(block, index + 1));
  // Servers that send both say the same in both.
  const hasText = content.some(({ type }) => type === 'text');
  // Structured content counts only when no block is of type text, or the model would read the same
  // twice.
  const structured = structuredContent && !hasText ? [JSON.stringify(structuredContent)] : [];
  const said = [...parts.map((part) => part.text), ...structured].join('\n\n');
  // Only text is measured here, not the bytes of the files.
  if (said.length > LONGEST_TEXT) throw tooMuch();
  const text = clean(said);
  const files = parts.flatMap((part) => part.files);
  return { text: text || 'Done.', files };
}
