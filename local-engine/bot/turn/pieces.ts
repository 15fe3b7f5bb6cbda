const MAX_PIECES = 1500;

/** Cuts a text into the pieces in which it is written: a word each, or several when there would be
 * too many. Joined they are the text again; a paragraph always ends a piece. */
export function cutIntoPieces(text: string): string[] {
  const words = text.match(/\S{1,24}\s*|\s+/gu) ?? [];
  const wordsInPiece = Math.ceil(words.length / MAX_PIECES);
  const pieces: string[] = [];
  let piece: string[] = [];
  for (const word of words) {
    piece.push(word);
    if (piece.length < wordsInPiece && !word.endsWith('\n\n')) continue;
    pieces.push(piece.join(''));
    piece = [];
  }
  if (piece.length > 0) pieces.push(piece.join(''));
  return pieces;
}

/** Whether an answer may end here without tearing a paragraph or a block of code apart. */
export function isBetweenParagraphs(text: string): boolean {
  if (!text.endsWith('\n\n')) return false;
  const fences = text.match(/^[^\S\n]*```/gm)?.length ?? 0;
  return fences % 2 === 0;
}

/** What is left of a text of which `written` characters are written, from its last paragraph on. */
export function restOf(text: string, written: number): string {
  const ends = [...text.slice(0, written).matchAll(/\n\n/g)].map(({ index }) => index + 2);
  return text.slice(ends.findLast((end) => isBetweenParagraphs(text.slice(0, end))) ?? 0);
}
