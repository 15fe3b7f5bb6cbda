/**
 * Matches the opening line of a code fence. Further backticks in the same line would make it
 * inline code.
 */
export const openingFence = /^( {0,3})(`{3,}(?=[^`\n]*(?:\n|$))|~{3,})/;

/** Matches the line that closes a fence. Set `lastIndex` to a position after the opening line. */
export function createClosingFencePattern(marker: string): RegExp {
  return new RegExp(`^ {0,3}\\${marker[0]}{${marker.length},}[ \\t]*$`, 'gm');
}
