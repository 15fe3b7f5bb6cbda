import { uiLocale } from '../../i18n/translate';

const cyrillicToLatin: Record<string, string> = Object.fromEntries(
  'а:a б:b в:v г:g д:d е:e ё:e ж:zh з:z и:i й:y к:k л:l м:m н:n о:o п:p р:r с:s т:t у:u ф:f х:h ц:c ч:ch ш:sh щ:sch ъ: ы:y ь: э:e ю:yu я:ya'
    .split(' ')
    .map((pair) => pair.split(':') as [string, string]),
);

/** Groups of letters before single ones. */
const latinToCyrillic: Record<string, string> = Object.fromEntries(
  'sch:щ sh:ш ch:ч zh:ж yu:ю ya:я yo:ё th:т ph:ф a:а b:б c:к d:д e:е f:ф g:г h:х i:и j:й k:к l:л m:м n:н o:о p:п q:к r:р s:с t:т u:у v:в w:в x:х y:ы z:з'
    .split(' ')
    .map((pair) => pair.split(':') as [string, string]),
);
const latinLetters = new RegExp(Object.keys(latinToCyrillic).join('|'), 'g');

const toLatin = (text: string) =>
  text.replace(/[а-яё]/g, (letter) => cyrillicToLatin[letter] ?? letter);
const toCyrillic = (text: string) =>
  text.replace(latinLetters, (letters) => latinToCyrillic[letters] ?? letters);

/** Capitals, accents and ё fold away; whatever is no letter or digit parts words. */
export const normalizeSearchText = (text: string): string =>
  text
    .toLocaleLowerCase(uiLocale())
    .replaceAll('ё', 'е')
    .normalize('NFD')
    .replace(/и\u0306/g, 'й')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-zа-я0-9]+/g, ' ')
    .trim();

/** The query as it was typed, and as it reads in the other alphabet. */
export function searchVariants(query: string): string[] {
  const normal = normalizeSearchText(query);
  return [...new Set([normal, toCyrillic(normal), toLatin(normal)])].filter(Boolean);
}

type Field = string | null | undefined;

/** What a query is looked for in. Made once for a record that is searched with each keystroke. */
export interface Haystack {
  text: string;
  latin: string;
}

export function makeHaystack(...fields: Field[]): Haystack {
  const text = normalizeSearchText(fields.filter(Boolean).join(' '));
  return { text, latin: toLatin(text) };
}

/** An empty list of variants matches everything. */
export const matchesHaystack = (variants: string[], { text, latin }: Haystack): boolean =>
  variants.length === 0 ||
  variants.some((variant) => text.includes(variant) || latin.includes(variant));

export const matchesSearch = (query: string, ...fields: Field[]): boolean =>
  matchesHaystack(searchVariants(query), makeHaystack(...fields));
