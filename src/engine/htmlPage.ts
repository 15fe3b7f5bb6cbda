const pageStart =
  /^\s*(?:<!--[\s\S]{0,2000}?-->\s*|<\?xml[^>]{0,200}>\s*)?<(?:!doctype html|html|head|body|meta|title|svg)\b/i;

/**
 * True if the code is a complete page that can be shown. False for a few lines of HTML that a bot
 * only explains.
 */
export const isHtmlPage = (code: string): boolean => pageStart.test(code);

/** True if code that is still being written may become a page. */
export const mayBecomeHtmlPage = (code: string): boolean =>
  '<!doctype html'.startsWith(code.trim().toLowerCase()) || isHtmlPage(code);
