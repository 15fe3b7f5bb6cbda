/** Capitals, accents and ё do not matter. The result has the length of the text, so that places agree. */
export function foldText(text: string): string {
  const folded = text
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replace(/[\u00e0-\u024f\u1e00-\u1eff]/g, (letter) => letter.normalize('NFD').charAt(0));
  return folded.length === text.length ? folded : text;
}

/** Whether a text holds what somebody looks for. */
export const holdsText = (text: string, wanted: string): boolean =>
  foldText(text).includes(foldText(wanted.trim()));
