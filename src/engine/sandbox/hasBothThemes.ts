/** Whether a page says that it can be light and dark; its browser would then decide by the device. */
export const hasBothThemes = (html: string): boolean =>
  /color-scheme\s*:\s*(?:light dark|dark light)/i.test(html);
