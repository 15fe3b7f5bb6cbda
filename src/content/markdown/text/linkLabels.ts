// Neither part reads on past a second open bracket: looking for the end of every link that is never
// closed would take minutes.
const label = String.raw`\[([^[\]]*(?:\[[^[\]]*\][^[\]]*)*)\]`;
const address = String.raw`\([^()]*(?:\([^()]*\)[^()]*)*\)`;
const image = new RegExp(`!${label}${address}`, 'g');
const link = new RegExp(`!?${label}${address}`, 'g');

export const withoutImages = (text: string): string => text.replace(image, ' ');

/** Leaves of each link and image the words that stand for it. */
export const linksToLabels = (text: string): string => text.replace(link, '$1');
