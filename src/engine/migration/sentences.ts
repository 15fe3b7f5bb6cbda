/**
 * Abbreviations after which a sentence usually goes on. Single letters ("z. B.", «г.») and days of
 * the month ("3. Mai") count too.
 */
const abbreviation =
  /(?<![\p{L}\d])(?:\p{L}|\d{1,2}|dr|mrs?|ms|prof|st|sr|jr|etc|vs|inc|ltd|co|approx|bzw|ca|usw|evtl|ggf|inkl|bspw|nr|str|tel|geb|hl|fr|hr|им|ул|пр|пер|стр|тел|руб|тыс|млн|млрд|др|см|гг|вв)\.$/iu;
const MAX_ABBREVIATION = 6;

const endsWithAbbreviation = (text: string): boolean =>
  abbreviation.test(text.slice(-MAX_ABBREVIATION - 2));

/** A question is none: as a heading, it needs its answer. */
export const isWholeStatement = (text: string): boolean =>
  /[.!…。！]["'”»)*_]*$/.test(text) && !endsWithAbbreviation(text);

/** Whether the text goes on with the number of something, as in "No. 5" and "Jan. 5". */
const isNumbered = (before: string, after: string): boolean =>
  /(?<!\p{L})\p{L}{1,4}\.$/u.test(before.slice(-MAX_ABBREVIATION)) && /^\s*\d/.test(after);

/** Returns the first sentence or the first line. A line with a colon goes on in the next one. */
export function firstSentence(text: string): string {
  for (const { 0: gap, index } of text.matchAll(/(?<=[.!?。])\s|\n/g)) {
    const before = text.slice(0, index).trimEnd();
    const after = text.slice(index + 1, index + 9);
    const goesOn =
      before.endsWith(':') ||
      (gap !== '\n' && (endsWithAbbreviation(before) || isNumbered(before, after)));
    if (before && !goesOn) return before;
  }
  return text;
}

/** Returns where the last sentence of a paragraph begins. Its lines may be wrapped. */
export function findLastSentence(paragraph: string): number {
  const line = paragraph.replaceAll('\n', ' ').trimEnd();
  for (let start = 0; ; ) {
    const rest = line.slice(start);
    const { length } = firstSentence(rest);
    if (length >= rest.length) return start;
    start += length + rest.slice(length).search(/\S/);
  }
}
