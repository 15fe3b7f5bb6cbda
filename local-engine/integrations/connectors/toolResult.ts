/*
 * Turns the content blocks of an MCP tool result into one text for the model and a list of files
 * for the user. Each block is parsed on its own into the same shape as the final result; the texts
 * are then joined, checked against the size limit and redacted, while the files are collected in
 * order.
 */
import type { CallToolResult, ContentBlock } from '@modelcontextprotocol/sdk/types.js';
import { IMAGE_EXTENSIONS } from '../../workspaces/files/files';
import { MAX_TEXT_BYTES } from '../responseLimit';
import { responseTooLarge } from './serverFailure';

export interface ResultFile {
  name: string;
  mime: string;
  content: Uint8Array;
}

export interface ToolResult {
  text: string;
  files: ResultFile[];
}

const fileExtensions: Record<string, string> = {
  ...IMAGE_EXTENSIONS,
  'audio/mpeg': 'mp3',
  'audio/wav': 'wav',
  'application/pdf': 'pdf',
};

function parseBlock(block: ContentBlock, number: number): ToolResult {
  const asFile = (
    data: string,
    mime = 'application/octet-stream',
    fileName?: string,
  ): ToolResult => {
    // Without a file name, the second block with `audio/mpeg` becomes `audio-2.mp3`; a type that
    // is not in the table ends in `.bin`.
    const name = fileName || `${mime.split('/')[0]}-${number}.${fileExtensions[mime] ?? 'bin'}`;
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
      // The last part of the address becomes the file name. It is empty if the address ends in a
      // slash, and then a name is generated.
      return asFile(resource.blob, resource.mimeType, resource.uri.split(/[/\\]/).at(-1));
    }
  }
}

/**
 * Converts the result of an MCP tool into text for the model and files for the user.
 * `redactSecrets` removes secrets from the text.
 */
export function parseToolResult(
  { content, structuredContent }: CallToolResult,
  redactSecrets: (text: string) => string,
): ToolResult {
  const parts = content.map((block, index) => parseBlock(block, index + 1));
  // Servers that send both text and structured content repeat the same data in both.
  const hasText = content.some(({ type }) => type === 'text');
  const structured = structuredContent && !hasText ? [JSON.stringify(structuredContent)] : [];
  const fullText = [...parts.map((part) => part.text), ...structured].join('\n\n');
  // The limit applies to the text before redaction, and files do not count towards it.
  if (fullText.length > MAX_TEXT_BYTES) throw responseTooLarge();
  const text = redactSecrets(fullText);
  const files = parts.flatMap((part) => part.files);
  return { text: text || 'Done.', files };
}
