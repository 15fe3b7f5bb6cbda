/** Groups of several letters come first, so that "sch" is not read as "s", "c" and "h". */
const cyrillicLetters: Record<string, string> = Object.fromEntries(
  'sch:щ sh:ш ch:ч zh:ж yu:ю ya:я yo:ё th:т ph:ф a:а b:б c:к d:д e:е f:ф g:г h:х i:и j:й k:к l:л m:м n:н o:о p:п q:к r:р s:с t:т u:у v:в w:в x:х y:ы z:з'
    .split(' ')
    .map((pair) => pair.split(':')),
);
const latinLetters = new RegExp(Object.keys(cyrillicLetters).join('|'), 'g');

/** Transliterates lower-case Latin text to Cyrillic. */
export const toCyrillic = (text: string): string =>
  text.replace(latinLetters, (letters) => cyrillicLetters[letters] ?? letters);
