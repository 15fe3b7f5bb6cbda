import { toLatin } from '../../../i18n/toLatin';
import { uiLocale } from '../../../i18n/translate';

const toLower = (text: string) =>
  text.toLocaleLowerCase(uiLocale()).normalize('NFC').replaceAll('ё', 'е');

/** Removes accents and punctuation. The letter й becomes и. */
const normalizeWords = (text: string) =>
  text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-zа-я\d]+/g, ' ')
    .trim();

/**
 * Whether the filter matches a bot's name or role. It also finds Cyrillic names that are typed in
 * Latin letters.
 */
export function matchesBotFilter(filter: string, name: string, description = ''): boolean {
  const wanted = normalizeWords(toLower(filter));
  const source = toLower(`${name} ${description}`);
  const words = normalizeWords(source);
  // Both "Sergei" and "Sergey" are common spellings.
  const spellings = [words, toLatin(words), normalizeWords(toLatin(source))];
  return spellings.some((text) => text.includes(wanted) || text.includes(toLatin(wanted)));
}
