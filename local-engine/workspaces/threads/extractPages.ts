/*
 * Collects HTML pages from the `html` part of a bot's message and from the code blocks in its
 * text, and names them by their title or first heading.
 */
import { isHtmlPage } from '../../../src/engine/htmlPage';
import type { MessageRecord } from '../../wire';

export interface ExtractedPage {
  /** Unique within the message. */
  path: string;
  name: string;
  html: string;
}

/**
 * The closing fence must start a line, so a block that is still being written does not match.
 */
const htmlCodeBlock = /^```html[^\r\n]*\r?\n([\s\S]*?)^```/gim;
const title = /<(title|h1)\b[^<>]*>([^<]+)/i;

/** Returns the HTML pages that a bot has created in a message. */
export function extractPages({ role, html, text }: MessageRecord): ExtractedPage[] {
  if (role !== 'bot') return [];
  const codeBlocks = [...text.matchAll(htmlCodeBlock)]
    .map(([, code = '']) => code)
    .filter(isHtmlPage);
  // The `html` part comes first and takes `pages/1.html` if it exists.
  return [
    ...(html ? [html] : []),
    ...codeBlocks.map((code) => ({ html: code, title: undefined })),
  ].map((page, index) => ({
    path: `pages/${index + 1}.html`,
    name: page.title ?? title.exec(page.html)?.[2]?.trim() ?? '',
    html: page.html,
  }));
}
