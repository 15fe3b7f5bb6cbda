/** The opening line of a fence; backticks behind it would make it inline code. */
export const fenceOpening = /^( {0,3})(`{3,}(?=[^`\n]*(?:\n|$))|~{3,})/;

/** The line that closes a fence, found from a place behind its opening. */
export function closingFence(marker: string): RegExp {
  return new RegExp(`^ {0,3}\\${marker[0]}{${marker.length},}[ \\t]*$`, 'gm');
}
