import { convert, type HtmlToTextOptions } from 'html-to-text';

const headings = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'];
const options: HtmlToTextOptions = {
  wordwrap: false,
  // Real mails are never nested this deeply, so only malicious ones are cut off.
  limits: { maxDepth: 300 },
  selectors: [
    { selector: 'img', format: 'skip' },
    { selector: 'a', options: { hideLinkHrefIfSameAsText: true, linkBrackets: ['(', ')'] } },
    ...headings.map((selector) => ({ selector, options: { uppercase: false } })),
    // Most tables in mails are only used for the layout.
    { selector: 'tr', format: 'block', options: { leadingLineBreaks: 1, trailingLineBreaks: 1 } },
    ...['td', 'th'].map((selector) => ({
      selector,
      format: 'inlineSurround',
      options: { suffix: ' ' },
    })),
  ],
};

/** Converts the HTML of a mail to text. Links keep their addresses; pictures are left out. */
export const mailHtmlToText = (html: string): string =>
  convert(html, options)
    .split('\n')
    .map((line) => line.trimEnd())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
