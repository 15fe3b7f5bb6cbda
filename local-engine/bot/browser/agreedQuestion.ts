/** What a question may add to an agreed press, because it only asks for the same yes again. */
const emptyWords = new Set(
  `a an and are be can cannot do going go it like no of ok please really sure t that the these to undone
  want wish would yes you action
  bist das dass dem den der die du es ihnen ist ja kann können möchten möchtest nicht nein rückgängig
  gemacht sicher sie sind werden willst wirklich wollen
  de desea deshacer el en está estás la los las no puede que quieres realmente se segura seguro sí un una
  annuler ce ces cette est être êtes irréversible l le les oui souhaitez sûr sûre veux voulez vouloir vous vraiment
  в вы да действительно действие нельзя нет отменить точно уверен уверена уверены хотите хочешь это эту`.match(
    /\p{L}+/gu,
  ),
);

/** Such as "this photo", which is the one that the card has named. */
const thisOne = /(?<!\p{L})(?:this|diese[nrsm]?|est[ea]|ce(?:t|tte)?|эт(?:о|от|у|а)) \p{L}+/giu;

const readWords = (text: string): string[] =>
  text.toLowerCase().match(/\p{L}+|\p{N}+|\p{Sc}/gu) ?? [];

/**
 * Whether a question of a page holds nothing that the card of the press before did not say: "Are you
 * sure?", or "Delete this photo?" after "Delete photo". "Delete all 52 events?" says more.
 */
export function isAlreadyAgreed(question: string, card: string): boolean {
  const agreed = new Set(readWords(card));
  return readWords(question.replace(thisOne, ' ')).every(
    (word) => agreed.has(word) || emptyWords.has(word),
  );
}
