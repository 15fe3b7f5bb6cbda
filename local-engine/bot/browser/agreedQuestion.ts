import { isEndingLabel } from '../../integrations/browser/sensitiveLabels';

/** A press that the user has agreed to. */
export interface AgreedPress {
  /** The words of the button. */
  label: string;
  /** The words around it. */
  place: string;
}

const yes = /^(?:yes|ok|okay|ja|sí|oui|да)(?: |$)/;
const all =
  /^(?:all|every|everything|alle[mnrs]?|jede[mnrs]?|tod[oa]s?|tou(?:s|t|tes?)|вс[еёя]|всех|весь)$/;

const isSure =
  /^(?:are you (?:really )?sure|sind sie (?:sich )?sicher|¿?estás? segur[oa]|êtes-vous sûre?|вы уверены)\?$/i;

/** Whether a text asks nothing but whether something shall really be deleted or cancelled. */
const asksToEnd = (question: string): boolean =>
  question
    .split(/(?<=[.!?])/)
    .filter((sentence) => sentence.endsWith('?'))
    .every((sentence) => isSure.test(sentence.trim()) || isEndingLabel(sentence));

const readWords = (text: string): string[] =>
  text.toLowerCase().match(/\p{L}+|\p{N}+|\p{Sc}/gu) ?? [];

/** Whether an answer says nothing but yes, or what stood on the agreed button. */
function isSameYes(answer: string, label: string): boolean {
  const words = readWords(answer).join(' ');
  const rest = words.replace(yes, '');
  return words !== '' && (rest === '' || `${readWords(label).join(' ')} `.startsWith(`${rest} `));
}

/**
 * Whether a page only asks once more about an agreed press: "Delete this photo for ever?" after
 * "Delete". Without the question, the same would already be done. No number, price or "all" may be
 * new. Only deleting and cancelling are asked about like this: after an order or a letter, pages offer
 * something else, or ask who else should get it.
 */
export function isAlreadyAgreed(
  { question, answer }: { question: string; answer: string },
  { label, place }: AgreedPress,
): boolean {
  const named = readWords(label);
  const known = [...named, ...readWords(place)];
  const isKnown = (word: string) =>
    all.test(word) ? named.includes(word) : /\p{L}/u.test(word) || known.includes(word);
  return (
    isEndingLabel(label) &&
    asksToEnd(question) &&
    isSameYes(answer, label) &&
    readWords(question).every(isKnown)
  );
}
