const MAX_CHUNKS = 1500;

/**
 * Splits a text into the chunks in which it is streamed: single words, or several for a very long
 * text. A chunk always ends at a paragraph break.
 */
export function splitIntoChunks(text: string): string[] {
  const words = text.match(/\S{1,24}\s*|\s+/gu) ?? [];
  const wordsPerChunk = Math.ceil(words.length / MAX_CHUNKS);
  const chunks: string[] = [];
  let chunk: string[] = [];
  for (const word of words) {
    chunk.push(word);
    if (chunk.length < wordsPerChunk && !word.endsWith('\n\n')) continue;
    chunks.push(chunk.join(''));
    chunk = [];
  }
  if (chunk.length > 0) chunks.push(chunk.join(''));
  return chunks;
}

/** Returns whether a text ends at a paragraph break outside a code block. */
export function isBetweenParagraphs(text: string): boolean {
  if (!text.endsWith('\n\n')) return false;
  const fences = text.match(/^[^\S\n]*```/gm)?.length ?? 0;
  return fences % 2 === 0;
}

/**
 * Returns the text from the start of the last unfinished paragraph or code block. `written` is
 * the number of characters that were already streamed.
 */
export function getRemainingText(text: string, written: number): string {
  const ends = [...text.slice(0, written).matchAll(/\n\n/g)].map(({ index }) => index + 2);
  return text.slice(ends.findLast((end) => isBetweenParagraphs(text.slice(0, end))) ?? 0);
}
