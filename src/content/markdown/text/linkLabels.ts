// Both patterns stop at a second nested bracket. Searching for the end of every unclosed link
// would take minutes in some texts.
const label = String.raw`\[([^[\]]*(?:\[[^[\]]*\][^[\]]*)*)\]`;
const address = String.raw`\([^()]*(?:\([^()]*\)[^()]*)*\)`;
const image = new RegExp(`!${label}${address}`, 'g');
const link = new RegExp(`!?${label}${address}`, 'g');

export const removeImages = (text: string): string => text.replace(image, ' ');

/** Replaces each link and image with its label. */
export const replaceLinksWithLabels = (text: string): string => text.replace(link, '$1');
