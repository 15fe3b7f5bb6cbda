/**
 * True if a page declares both a light and a dark colour scheme. Such a page has to be told the
 * theme of the client, because the browser would use that of the device.
 */
export const hasBothThemes = (html: string): boolean =>
  /color-scheme\s*:\s*(?:light dark|dark light)/i.test(html);
