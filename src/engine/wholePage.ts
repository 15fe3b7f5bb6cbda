const beginning =
  /^\s*(?:<!--[\s\S]{0,2000}?-->\s*|<\?xml[^>]{0,200}>\s*)?<(?:!doctype html|html|head|body|meta|title|svg)\b/i;

/** Whether code is a page to look at, not a few lines that a bot explains. */
export const isWholePage = (code: string): boolean => beginning.test(code);

/** Whether the first letters of code that is still being written may begin a page. */
export const mayBecomePage = (code: string): boolean =>
  '<!doctype html'.startsWith(code.trim().toLowerCase()) || isWholePage(code);
