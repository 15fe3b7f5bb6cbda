interface Habits {
  /** What people utter while they think. */
  sounds: string[];
  /** And the words that they say meanwhile. */
  fillers: string[];
}

const russian: Habits = {
  sounds: 'э ээ эээ эм эмм ммм мм'.split(' '),
  fillers: 'ну,короче,типа,как бы,это самое,в общем,так сказать,значит,вот,блин'.split(','),
};

const english: Habits = {
  sounds: 'um umm uh uhh er erm ah hmm'.split(' '),
  // "Like my photo" is a wish.
  fillers: ['you know', 'i mean', 'like(?=,)', 'basically', 'sort of', 'kind of'],
};

const looksEnglish =
  /\b(I|[Tt]he|[Aa]nd|[Yy]ou|[Tt]his|[Tt]hat|[Ww]ith|[Ww]hat|[Ww]e|[Mm]y|[Ii]t|[Hh]ello|[Pp]lease)\b/;

/** In other languages "um" and "er" are words that nobody may take away. */
function findHabits(text: string, language: string): Habits | null {
  if (language === 'ru' || (language !== 'en' && /[А-Яа-яЁё]/.test(text))) return russian;
  return language === 'en' || (language === 'auto' && looksEnglish.test(text)) ? english : null;
}

const LETTER = 'A-Za-zА-Яа-яЁё';
const WORD = `${LETTER}0-9`;
const soundOf = (sound: string) => new RegExp(`(^|[^${WORD}])${sound}(?![${WORD}])[,.]?`, 'gi');
const betweenCommas = (filler: string) => new RegExp(`,\\s*${filler}\\s*,`, 'gi');
const atStart = (filler: string) =>
  new RegExp(`(^|[.!?]\\s+)${filler}(?![${WORD}])\\s*,?\\s*`, 'gi');
/** Not of figures: a telephone number may hold the same ones twice. */
const repeated = new RegExp(`(^|[^${WORD}])([${LETTER}]+)(?:\\s+\\2(?![${WORD}]))+`, 'gi');
const gluedSign = new RegExp(`([,!?;:])(?=[${LETTER}])`, 'g');
/** The point of "example.com" stays as it is. */
const gluedSentence = /([a-zа-яё0-9]\.)(?=[A-ZА-ЯЁ])/g;

function dropHabits(text: string, { sounds, fillers }: Habits): string {
  let rest = text;
  for (const sound of sounds) rest = rest.replace(soundOf(sound), '$1');
  for (const filler of fillers) {
    rest = rest.replace(betweenCommas(filler), ',').replace(atStart(filler), '$1');
  }
  return rest;
}

/** Spoken words as one would write them: without what was said while thinking, in whole sentences. */
export function cleanDictatedText(dictated: string, language = 'auto'): string {
  const spoken = dictated.replace(/\s+/g, ' ').trim();
  const habits = findHabits(spoken, language);
  const text = (habits ? dropHabits(spoken, habits) : spoken)
    .replace(repeated, '$1$2')
    .replace(/\s+([,.!?;:])/g, '$1')
    .replace(gluedSign, '$1 ')
    .replace(gluedSentence, '$1 ')
    .replace(/,+/g, ',')
    .replace(/^[,.\s]+/, '')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/(^|[.!?]\s+)([a-zа-яё])/g, (_, before, letter) => before + letter.toUpperCase());
  return !text || /[.!?…:)]$/.test(text) ? text : `${text.replace(/,$/, '')}.`;
}
