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

const namedEncoding = /<meta[^>]{0,200}charset\s{0,9}=\s{0,9}["']?([\w:-]{1,40})/i;

/** Returns undefined if the encoding is unknown, or with `fatal` if the content is not in it. */
function decodeAs(encoding: string, content: Buffer, fatal = false): string | undefined {
  try {
    // A long mail may be cut off within a character, which `stream` allows.
    return new TextDecoder(encoding, { fatal }).decode(content, { stream: true });
  } catch {
    return undefined;
  }
}

/**
 * Decodes the HTML of a mail. It is in UTF-8 if the mail names its encoding outside the HTML,
 * whatever the HTML itself says.
 */
export function decodeMailHtml(content: Buffer): string {
  const [, encoding = ''] = namedEncoding.exec(content.toString('latin1', 0, 4096)) ?? [];
  // This encoding writes Japanese in ASCII bytes, which are valid UTF-8 too.
  const isJapanese = /^iso-2022-jp$/i.test(encoding) && content.includes(0x1b);
  const utf8 = isJapanese ? undefined : decodeAs('utf-8', content, true);
  return utf8 ?? decodeAs(encoding, content) ?? content.toString();
}

/** Converts the HTML of a mail to text. Links keep their addresses; pictures are left out. */
export const mailHtmlToText = (html: string): string =>
  convert(html, options)
    .split('\n')
    .map((line) => line.trimEnd())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
