import { uiLocale } from '../../../i18n/translate';

const latin: Record<string, string> = {
  ...{ а: 'a', б: 'b', в: 'v', г: 'g', д: 'd', е: 'e', ж: 'zh', з: 'z', и: 'i', й: 'y', к: 'k' },
  ...{ л: 'l', м: 'm', н: 'n', о: 'o', п: 'p', р: 'r', с: 's', т: 't', у: 'u', ф: 'f', х: 'h' },
  ...{ ц: 'c', ч: 'ch', ш: 'sh', щ: 'sch', ъ: '', ы: 'y', ь: '', э: 'e', ю: 'yu', я: 'ya' },
};

const toLatin = (text: string) => text.replace(/[а-я]/g, (letter) => latin[letter] ?? letter);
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
