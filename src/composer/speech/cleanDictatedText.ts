interface FillerWords {
  /** Sounds such as "um". They are removed everywhere. */
  sounds: string[];
  /**
   * Words and phrases without a meaning. They are removed only between commas and at the start of
   * a sentence.
   */
  fillers: string[];
}

const russian: FillerWords = {
  sounds: 'э ээ эээ эм эмм ммм мм'.split(' '),
  fillers: 'ну,короче,типа,как бы,это самое,в общем,так сказать,значит,вот,блин'.split(','),
};

const english: FillerWords = {
  sounds: 'um umm uh uhh er erm ah hmm'.split(' '),
  // "Like" counts only before a comma, because "Like my photo" is a request.
  fillers: ['you know', 'i mean', 'like(?=,)', 'basically', 'sort of', 'kind of'],
};

const looksEnglish =
  /\b(I|[Tt]he|[Aa]nd|[Yy]ou|[Tt]his|[Tt]hat|[Ww]ith|[Ww]hat|[Ww]e|[Mm]y|[Ii]t|[Hh]ello|[Pp]lease)\b/;

/**
 * Returns the Russian or English filler words. Returns null for other languages, where "um" and
 * "er" are words with a meaning.
 */
function findFillerWords(text: string, language: string): FillerWords | null {
  if (language === 'ru' || (language !== 'en' && /[А-Яа-яЁё]/.test(text))) return russian;
  return language === 'en' || (language === 'auto' && looksEnglish.test(text)) ? english : null;
}

const LETTER = 'A-Za-zА-Яа-яЁё';
const WORD = `${LETTER}0-9`;
const matchSound = (sound: string) => new RegExp(`(^|[^${WORD}])${sound}(?![${WORD}])[,.]?`, 'gi');
const matchBetweenCommas = (filler: string) => new RegExp(`,\\s*${filler}\\s*,`, 'gi');
const matchAtSentenceStart = (filler: string) =>
  new RegExp(`(^|[.!?]\\s+)${filler}(?![${WORD}])\\s*,?\\s*`, 'gi');
/** Matches letters only, because a phone number may contain the same digits twice. */
const repeatedWord = new RegExp(`(^|[^${WORD}])([${LETTER}]+)(?:\\s+\\2(?![${WORD}]))+`, 'gi');
const missingSpaceAfterSign = new RegExp(`([,!?;:])(?=[${LETTER}])`, 'g');
/** Matches only before a capital letter, so that "example.com" stays unchanged. */
const missingSpaceAfterSentence = /([a-zа-яё0-9]\.)(?=[A-ZА-ЯЁ])/g;

function removeFillerWords(text: string, { sounds, fillers }: FillerWords): string {
  let cleaned = text;
  for (const sound of sounds) cleaned = cleaned.replace(matchSound(sound), '$1');
  for (const filler of fillers) {
    cleaned = cleaned
      .replace(matchBetweenCommas(filler), ',')
      .replace(matchAtSentenceStart(filler), '$1');
  }
  return cleaned;
}

/**
 * Cleans up dictated text: removes filler words and repetitions, and corrects spaces, capital
 * letters and the final full stop.
 */
export function cleanDictatedText(dictated: string, language = 'auto'): string {
  const spoken = dictated.replace(/\s+/g, ' ').trim();
  const fillerWords = findFillerWords(spoken, language);
  const text = (fillerWords ? removeFillerWords(spoken, fillerWords) : spoken)
    .replace(repeatedWord, '$1$2')
    .replace(/\s+([,.!?;:])/g, '$1')
    .replace(missingSpaceAfterSign, '$1 ')
    .replace(missingSpaceAfterSentence, '$1 ')
    .replace(/,+/g, ',')
    .replace(/^[,.\s]+/, '')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/(^|[.!?]\s+)([a-zа-яё])/g, (_, before, letter) => before + letter.toUpperCase());
  return !text || /[.!?…:)]$/.test(text) ? text : `${text.replace(/,$/, '')}.`;
}
