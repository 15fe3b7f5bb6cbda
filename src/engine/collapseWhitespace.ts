/**
 * Turns each run of whitespace, line breaks included, into one space and trims both ends.
 */
export const collapseWhitespace = (text: string): string => text.replace(/\s+/g, ' ').trim();
