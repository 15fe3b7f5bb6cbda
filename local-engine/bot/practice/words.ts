/*
 * Holds the catalogue of practice words and finds which of them a message asks for. wordsIn
 * searches the text for each entry in English and Russian, sorts the hits by position and then
 * drops deeds that are merely mentioned, as well as general words that a more specific one
 * replaces. The caller gets whole entries and runs their play scripts; finding a word starts
 * nothing. Entries differ in cost, which is why the flags on Word matter as much as the patterns.
 */
import { languageOf, phrase } from '../../base/words/language';
import { longGuide } from '../../base/words/samples/guide';
import { budgetPage, packingPage } from '../../base/words/samples/page';
import { code, diagram, failing, math, slow, table } from '../../base/words/samples/texts';
import type { Workspace } from '../../context';
import { findThread } from '../../homes/threads/threads';
import { ask, form, question, secret, signIn, undo } from '../asking/cards';
import { askTeammate } from '../tools/team';
import type { Answer, Script } from '../turn/turn';
import { browse } from './browse';
import { keepFigures } from './keepFigures';
import { withTool } from './withTool';
import { file, image, steps, summary } from './work';

/** A word in a message that decides what the answer holds. */
export interface Word {
  /**
   * Serves both as the English name and as the key that kindOf of another entry refers to, so
   * renaming one means changing the other.
   */
  word: string;
  russian: string;
  about: string;
  /**
   * Only the source of this expression is used. wordsIn adds word edges, a plural "s" and the
   * flags itself, so flags set here have no effect.
   */
  pattern: RegExp;
  /** More than something to look at: it takes up time, asks, or starts work. */
  isDeed?: true;
  /** It holds more than words, and rooms and demos show nothing else. */
  isForChat?: true;
  /** The word for all of that sort. Who writes both means this one. */
  kindOf?: string;
  /** How its Russian forms begin. */
  stem: RegExp;
  /**
   * Runs only once the caller has chosen the word. Entries that look into or use other bots wrap
   * it in withTool.
   */
  play: Script;
}

/**
 * Each run hands out the same answer object, built once when the module loads, so whoever receives
 * it must not change it in place.
 */
const say =
  (answer: Answer): Script =>
  async () =>
    answer;

const long: Script = async (turn) => {
  // The title is read when the script runs, so the answer carries the name the thread has at that
  // moment.
  const { title } = findThread(turn.w, turn.threadId);
  const opening = phrase(turn.w, 'A long read, as promised, written into “{title}”.', { title });
  return { text: `${opening}\n\n${longGuide((text, values) => phrase(turn.w, text, values))}` };
};

/**
 * The order here does not set the order of answers, since wordsIn sorts by position in the
 * message. A new entry needs a pattern and stem that do not hit the words of another entry.
 */
export const words: Word[] = [
  {
    word: 'table',
    russian: 'таблица',
    about: 'figures you can sort',
    pattern: /table/,
    stem: /таблиц/,
    play: say({ text: table }),
  },
  {
    word: 'code',
    russian: 'код',
    about: 'a piece of program text',
    pattern: /code/,
    stem: /код/,
    play: say({ text: code }),
  },
  {
    word: 'math',
    russian: 'формулы',
    about: 'formulas',
    pattern: /math/,
    stem: /формул|математик/,
    play: say({ text: math }),
  },
  {
    word: 'diagram',
    russian: 'схема',
    about: 'a drawing of a process',
    pattern: /diagram/,
    stem: /схем|диаграмм/,
    play: say({ text: diagram }),
  },
  {
    word: 'page',
    isForChat: true,
    russian: 'страница',
    about: 'a small app that runs in the chat',
    pattern: /page|app/,
    stem: /страниц|приложени/,
    play: say({
      text: 'A packing list that you can tick off right here:',
      html: { html: packingPage, title: 'Packing list', height: 520 },
    }),
  },
  {
    word: 'budget',
    kindOf: 'page',
    isForChat: true,
    russian: 'бюджет',
    about: 'a small page that adds up what things cost',
    pattern: /budget/,
    stem: /бюджет|смет/,
    play: say({
      text: 'A budget that adds itself up. Run it and change the numbers:',
      html: { html: budgetPage, title: 'Budget', height: 440 },
    }),
  },
  {
    word: 'browser',
    isForChat: true,
    russian: 'браузер',
    about: 'a site, opened in a browser of my own',
    pattern: /browser/,
    stem: /браузер/,
    play: browse('example.org'),
  },
  {
    word: 'image',
    isForChat: true,
    russian: 'картинка',
    about: 'a picture',
    pattern: /image|picture/,
    stem: /картин/,
    play: image,
  },
  {
    word: 'file',
    isForChat: true,
    russian: 'файл',
    about: 'a file to open or save',
    pattern: /file/,
    stem: /файл/,
    play: file,
  },
  {
    word: 'steps',
    russian: 'шаги',
    about: 'five steps of work, one after another',
    pattern: /step/,
    stem: /шаг/,
    play: withTool('list_bots', steps),
  },
  {
    word: 'summary',
    russian: 'сводка',
    about: 'what happened since yesterday',
    pattern: /summary|sum up/,
    stem: /сводк/,
    play: withTool('list_bots', summary),
  },
  {
    word: 'team',
    isDeed: true,
    russian: 'команда',
    about: 'work handed to a colleague',
    pattern: /team/,
    stem: /команд|коллег/,
    play: withTool('coordinate_bots', askTeammate),
  },
  {
    word: 'remember',
    russian: 'запомни',
    about: 'a note that I keep about you',
    pattern: /remember/,
    stem: /запомн/,
    play: say({
      text: 'Say what I shall keep in mind, for example: **remember that I like tea**. What begins with **remember for all: Anna is our accountant** is meant for every bot.',
    }),
  },
  {
    word: 'data',
    russian: 'данные',
    about: 'the figures above, kept as a table of their own',
    pattern: /data/,
    stem: /данны/,
    play: keepFigures,
  },
  {
    word: 'ask',
    isDeed: true,
    russian: 'спроси',
    about: 'an action that waits for your yes',
    pattern: /ask/,
    stem: /спрос/,
    play: ask,
  },
  {
    word: 'undo',
    isDeed: true,
    russian: 'отмена',
    about: 'a change you can take back',
    pattern: /undo/,
    stem: /отмен/,
    play: undo,
  },
  {
    word: 'question',
    isDeed: true,
    russian: 'вопрос',
    about: 'a question with answers to choose',
    pattern: /question/,
    stem: /вопрос/,
    play: question,
  },
  {
    word: 'form',
    isForChat: true,
    isDeed: true,
    russian: 'анкета',
    about: 'a form to fill in',
    pattern: /form/,
    stem: /анкет/,
    play: form,
  },
  {
    word: 'secret',
    isForChat: true,
    isDeed: true,
    russian: 'секрет',
    about: 'a key that never enters the chat',
    pattern: /secret/,
    stem: /секрет/,
    play: secret,
  },
  {
    word: 'sign in',
    isForChat: true,
    isDeed: true,
    russian: 'вход',
    about: 'a site that wants you to sign in',
    pattern: /sign[ -]?in/,
    stem: /вход|войти/,
    play: signIn,
  },
  {
    word: 'long',
    isDeed: true,
    russian: 'длинный',
    about: 'a very long answer',
    pattern: /long/,
    stem: /длинн/,
    play: long,
  },
  {
    word: 'slow',
    isDeed: true,
    russian: 'медленно',
    about: 'an answer that takes half a minute',
    pattern: /slow/,
    stem: /медленн/,
    play: say({ text: slow, takes: 30_000 }),
  },
  {
    word: 'fail',
    isDeed: true,
    russian: 'сбой',
    about: 'an answer that breaks off',
    pattern: /fail/,
    stem: /сбой|сбо/,
    play: say({ text: failing, breaksOff: 'It was meant to, for practice.' }),
  },
];

/** As short as a wish. */
const SHORT = 4;

/** What may stand before a wish, and between several. */
const joint =
  /^(?:[\s,.;:!&+]|and|then|please|show me|help|an?|the|и|потом|пожалуйста|помощь|покажи(?:те)?(?: мне)?)*$/iu;

/**
 * The words with which a message asks for something, in the order in which they are written. What is
 * a deed comes first in a longer one: a team that is only spoken of gets no work.
 */
export function wordsIn(message: string): Word[] {
  const text = message.trim();
  // Each entry is looked up once and only its first occurrence counts, so "table, table" yields
  // one table.
  const found = words
    .flatMap((word) => {
      const { pattern, stem } = word;
      // The inner groups keep alternatives together: with page|app the "s" may follow either. An
      // English word allows nothing more than that "s", so "tables" fits and "tablet" does not,
      // while a Russian stem accepts any ending.
      const either = `(?:${pattern.source})s?|(?:${stem.source})\\p{L}*`;
      // The edges are spelled out with \p{L} because \b knows only Latin letters, digits and the
      // underscore, and would fail around Russian words.
      const match = new RegExp(`(?<![\\p{L}\\d])(?:${either})(?![\\p{L}\\d])`, 'iu').exec(text);
      // The end is kept along with the start because the text between two hits is examined below.
      return match ? [{ word, at: match.index, end: match.index + match[0].length }] : [];
    })
    .sort((one, other) => one.at - other.at);
  // A message of up to four words counts as a request as it stands, so its deeds are kept whatever
  // surrounds them.
  const isShort = text.split(/\s+/).length <= SHORT;
  // Finds the first hit that has other words than fillers before it, counted from the previous hit
  // or the start. In "table, then ask whether the team agrees" the gap before "ask" is filler, but
  // " whether the " is not, so the index is 2. It is -1 when every gap is filler.
  const spokenOf = found.findIndex(
    ({ at }, i) => !joint.test(text.slice(found[i - 1]?.end ?? 0, at)),
  );
  // Words that are not deeds stay in any case. In that example "ask" at index 1 is kept and "team"
  // at index 2 is dropped. The last filter looks at what remains: "budget page" finds both, and
  // since budget is a kind of page, only budget is left.
  return found
    .filter(({ word }, i) => isShort || !word.isDeed || spokenOf === -1 || i < spokenOf)
    .map(({ word }) => word)
    .filter(({ word }, _, all) => !all.some(({ kindOf }) => kindOf === word));
}

/** The name of a word in the language of the page. */
export const nameOf = (w: Workspace, { word, russian }: Pick<Word, 'word' | 'russian'>): string =>
  languageOf(w) === 'ru' ? russian : word;
