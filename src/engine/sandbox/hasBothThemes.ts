/**
 * True if a page declares both a light and a dark colour scheme. The browser would then follow
 * the theme of the device.
 */
export const hasBothThemes = (html: string): boolean =>
  /color-scheme\s*:\s*(?:light dark|dark light)/i.test(html);
