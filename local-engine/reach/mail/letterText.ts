import { convert, type HtmlToTextOptions } from 'html-to-text';

const headings = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'];
const options: HtmlToTextOptions = {
  wordwrap: false,
  // No program that writes letters goes so deep.
  limits: { maxDepth: 300 },
  selectors: [
    { selector: 'img', format: 'skip' },
    { selector: 'a', options: { hideLinkHrefIfSameAsText: true, linkBrackets: ['(', ')'] } },
    ...headings.map((selector) => ({ selector, options: { uppercase: false } })),
    // Most tables only hold the parts of a letter in their places.
    { selector: 'tr', format: 'block', options: { leadingLineBreaks: 1, trailingLineBreaks: 1 } },
    ...['td', 'th'].map((selector) => ({
      selector,
      format: 'inlineSurround',
      options: { suffix: ' ' },
    })),
  ],
};

/** A letter that is written as a page, as text: its links with their addresses, without pictures. */
export const letterText = (html: string): string =>
  convert(html, options)
    .split('\n')
    .map((line) => line.trimEnd())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
