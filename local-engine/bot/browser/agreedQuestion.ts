import type { Words } from '../../integrations/browser/labelWords';
import { matchWords } from '../../integrations/browser/matchWords';
import { isEndingLabel, removeConfirmWords } from '../../integrations/browser/sensitiveLabels';

/** A press that the user has agreed to. */
export interface AgreedPress {
  /** The words of the button. */
  label: string;
  /** The name of its entry, as the card has shown it. */
  entry: string;
}

const yes = /^(?:yes|ok|okay|ja|sí|oui|да)(?: |$)/;
const all =
  /^(?:all|every|everything|alle[mnrs]?|jede[mnrs]?|tod[oa]s?|tou(?:s|t|tes?)|вс[еёя]|всех|весь)$/;

/** Whether something is done with all that there is. */
export const saysAll = (label: string): boolean => readWords(label).some((word) => all.test(word));

/** They let something be gone. What was moved to the trash can be found again. */
const deleteWords: Words = {
  en: 'deleted?, erased?, destroy(ed)?, empty … (trash|bin)',
  de: 'löschen, gelöscht, vernichten, vernichtet, zerstören, zerstört, papierkorb leeren',
  es: 'eliminar, eliminará, borrar, borrará, destruir, vaciar … papelera',
  fr: 'supprimer, supprimée?, détruire, vider … corbeille',
  ru: 'удалить, удал[её]н[ао]?, уничтожить, очистить корзину',
};
/** What is deleted from these only no longer stands there. */
const listWords: Words = {
  en: 'from … (album|basket|cart|favou?rites|list|playlist)',
  de: 'aus … (album|favoriten|liste|playlist|warenkorb)',
  es: '(de la|de mi|de tu|del) (álbum|carrito|lista)',
  fr: '(de la|de ma|de votre|du) (album|liste|panier)',
  ru: 'из … (альбома|избранного|корзины|плейлиста|списка)',
};
const saysDelete = matchWords(deleteWords);
const saysList = matchWords(listWords);

/** Whether a text says that something will be gone, and not only stand somewhere else. */
const isDeletion = (text: string): boolean => saysDelete.test(text) && !saysList.test(text);

const readWords = (text: string): string[] =>
  text.toLowerCase().match(/\p{L}+|\p{N}+|\p{Sc}/gu) ?? [];

/** Returns the words that do more than ask whether something shall really be done. */
const readOthers = (text: string): string[] => readWords(removeConfirmWords(text));

/** Whether a text asks nothing but whether something shall really be deleted or cancelled. */
const asksToEnd = (question: string): boolean =>
  question
    .split(/(?<=[.!?])/)
    .filter((sentence) => sentence.endsWith('?'))
    .every((sentence) => isEndingLabel(sentence) || readOthers(sentence).length === 0);

/** Whether an answer says nothing but yes, or what stood on the agreed button. */
function isSameYes(answer: string, label: string): boolean {
  const words = readWords(answer).join(' ');
  const rest = words.replace(yes, '');
  return words !== '' && (rest === '' || `${readWords(label).join(' ')} `.startsWith(`${rest} `));
}

/** Returns the things that a text names, without what is done with them, and without an entry. */
function readThings(text: string, entry = ''): string[] {
  const join = (words: string[]) => words.map((word) => `<${word}>`).join('');
  return readWords(join(readOthers(text)).replaceAll(join(readOthers(entry)), '')).filter(
    (word) => !isEndingLabel(`${word} it`),
  );
}

/**
 * Whether a page only asks once more about an agreed press: "Delete this photo for ever?" after
 * "Delete photo". Without the question, the same would already be done. It may only name what stood on
 * the button, and the entry of which the card has spoken: "Cancel booking 17?" after "Cancel seat" asks for
 * more. Only deleting and cancelling are asked about like this: after an order or a letter, pages offer
 * something else, or ask who else should get it.
 */
export function isAlreadyAgreed(
  { question, answer }: { question: string; answer: string },
  { label, entry }: AgreedPress,
): boolean {
  const [known, asked] = [readWords(label), readThings(question)];
  const isSameThing =
    readThings(question, entry).every((word) => known.includes(word)) &&
    readThings(label, entry).every((word) => asked.includes(word));
  return (
    isEndingLabel(label) &&
    (isDeletion(label) || !isDeletion(question)) &&
    (saysAll(label) || !saysAll(question)) &&
    asksToEnd(question) &&
    isSameYes(answer, label) &&
    (asked.length === 0 || isSameThing)
  );
}
