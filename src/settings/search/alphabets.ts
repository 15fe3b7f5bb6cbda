const readPairs = (pairs: string): Record<string, string> =>
  Object.fromEntries(pairs.split(' ').map((pair) => pair.split(':') as [string, string]));

const cyrillicToLatin = readPairs(
  'а:a б:b в:v г:g д:d е:e ё:e ж:zh з:z и:i й:y к:k л:l м:m н:n о:o п:p р:r с:s т:t у:u ф:f х:h ц:c ч:ch ш:sh щ:sch ъ: ы:y ь: э:e ю:yu я:ya',
);

/** Groups of letters before single ones. */
const latinToCyrillic = readPairs(
  'sch:щ sh:ш ch:ч zh:ж yu:ю ya:я yo:ё th:т ph:ф a:а b:б c:к d:д e:е f:ф g:г h:х i:и j:й k:к l:л m:м n:н o:о p:п q:к r:р s:с t:т u:у v:в w:в x:х y:ы z:з',
);
const latinLetters = new RegExp(Object.keys(latinToCyrillic).join('|'), 'g');

/** How a small Cyrillic text reads in Latin letters. */
export const toLatin = (text: string): string =>
  text.replace(/[а-яё]/g, (letter) => cyrillicToLatin[letter] ?? letter);

/** How a small Latin text reads in Cyrillic letters. */
export const toCyrillic = (text: string): string =>
  text.replace(latinLetters, (letters) => latinToCyrillic[letters] ?? letters);
