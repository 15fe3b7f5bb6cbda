/**
 * Spells lower-case Russian text in Latin letters, one letter at a time: "щ" becomes "sch", while
 * "ъ" and "ь" vanish.
 */
const latinLetters: Record<string, string> = Object.fromEntries(
  'а:a б:b в:v г:g д:d е:e ё:e ж:zh з:z и:i й:y к:k л:l м:m н:n о:o п:p р:r с:s т:t у:u ф:f х:h ц:c ч:ch ш:sh щ:sch ъ: ы:y ь: э:e ю:yu я:ya'
    .split(' ')
    .map((pair) => pair.split(':')),
);

/** Transliterates lower-case Cyrillic text to Latin. */
export const toLatin = (text: string): string =>
  text.replace(/[а-яё]/g, (letter) => latinLetters[letter] ?? letter);
