import { isEndingLabel, removeConfirmWords } from '../../integrations/browser/sensitiveLabels';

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

/** Whether something is done with all that there is. */
export const saysAll = (label: string): boolean => readWords(label).some((word) => all.test(word));

const readWords = (text: string): string[] =>
  text.toLowerCase().match(/\p{L}+|\p{N}+|\p{Sc}/gu) ?? [];

/** Whether a text asks nothing but whether something shall really be deleted or cancelled. */
const asksToEnd = (question: string): boolean =>
  question
    .split(/(?<=[.!?])/)
    .filter((sentence) => sentence.endsWith('?'))
    .every(
      (sentence) => isEndingLabel(sentence) || readWords(removeConfirmWords(sentence)).length === 0,
    );

/** Whether an answer says nothing but yes, or what stood on the agreed button. */
function isSameYes(answer: string, label: string): boolean {
  const words = readWords(answer).join(' ');
  const rest = words.replace(yes, '');
  return words !== '' && (rest === '' || `${readWords(label).join(' ')} `.startsWith(`${rest} `));
}

/**
 * Whether a page only asks once more about an agreed press: "Delete this photo for ever?" after
 * "Delete". Without the question, the same would already be done. It may only name what stood on the
 * button or around it, and "all" must have stood on the button. Only deleting and cancelling are asked
 * about like this: after an order or a letter, pages offer something else, or ask who else should get
 * it.
 */
export function isAlreadyAgreed(
  { question, answer }: { question: string; answer: string },
  { label, place }: AgreedPress,
): boolean {
  const named = readWords(label);
  const known = [...named, ...readWords(place)];
  const isKnown = (word: string) => (all.test(word) ? named : known).includes(word);
  return (
    isEndingLabel(label) &&
    asksToEnd(question) &&
    isSameYes(answer, label) &&
    readWords(removeConfirmWords(question)).every(isKnown)
  );
}
