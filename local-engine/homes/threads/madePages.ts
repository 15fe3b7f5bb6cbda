/*
 * Collects the HTML pages of a bot's message: the one it carries in `html` first, then the fenced
 * blocks in its text that count as whole pages.
 */
import { isWholePage } from '../../../src/engine/wholePage';
import type { MessageRecord } from '../../wire';

export interface MadePage {
  /** Names it within its message. */
  path: string;
  name: string;
  html: string;
}

const fence = /^```html[^\r\n]*\r?\n([\s\S]*?)^```/gim;
const title = /<(title|h1)\b[^<>]*>([^<]+)/i;

/** The pages that a bot made in a message. */
export function madePages({ role, html, text }: MessageRecord): MadePage[] {
  if (role !== 'bot') return [];
  const written = [...text.matchAll(fence)].map(([, code = '']) => code).filter(isWholePage);
  // Numbers are given after filtering: with `html` present, the first whole block is
  // `pages/2.html`, otherwise `pages/1.html`.
  return [
    ...(html ? [html] : []),
    ...written.map((code) => ({ html: code, title: undefined })),
  ].map((page, index) => ({
    path: `pages/${index + 1}.html`,
    name: page.title ?? title.exec(page.html)?.[2]?.trim() ?? '',
    html: page.html,
  }));
}
