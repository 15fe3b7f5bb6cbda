import { toLatin } from '../../../i18n/toLatin';
import { uiLocale } from '../../../i18n/translate';

const toLower = (text: string) =>
  text.toLocaleLowerCase(uiLocale()).normalize('NFC').replaceAll('ё', 'е');

/** Words without accents and punctuation; й counts as и. */
const toWords = (text: string) =>
  text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-zа-я\d]+/g, ' ')
    .trim();

/** Finds a bot by its name and role, also when a Cyrillic name is typed in Latin letters. */
export function matchesBotFilter(filter: string, name: string, description = ''): boolean {
  const wanted = toWords(toLower(filter));
  const sent = toLower(`${name} ${description}`);
  const words = toWords(sent);
  // People write both "Sergei" and "Sergey".
  const spellings = [words, toLatin(words), toWords(toLatin(sent))];
  return spellings.some((text) => text.includes(wanted) || text.includes(toLatin(wanted)));
}
