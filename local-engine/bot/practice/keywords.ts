/*
 * Holds the list of keywords with their sample answers and finds the ones a message asks for. Each
 * entry joins an English pattern and a Russian stem to a handler, which either returns a fixed
 * answer or runs a sample task. findKeywords matches the entries against a message, orders the
 * hits by position and drops those that are merely mentioned or too general. The handlers are not
 * called here: the caller receives the entries and runs them in the order given.
 */
import { languageOf, translate } from '../../base/texts/language';
import { longGuide } from '../../base/texts/practice/guide';
import { budgetPage, packingPage } from '../../base/texts/practice/page';
import { code, diagram, failing, math, slow, table } from '../../base/texts/practice/texts';
import type { Workspace } from '../../context';
import { getShownTitle, requireThread } from '../../workspaces/threads/threads';
import { formatAnswer } from '../turn/formatAnswer';
import type { Answer, TurnHandler } from '../turn/turn';
import { askTeammate } from './askTeammate';
import { browse } from './browse';
import {
  showApprovalCard,
  showForm,
  showQuestionCard,
  showSecretField,
  showSignInCard,
  showUndoCard,
} from './practiceCards';
import { runSampleSteps, sendFile, sendImage, summarizeActivity } from './practiceTasks';
import { saveFigures } from './saveFigures';
import { withTool } from './withTool';

/** A word in a message that selects a sample answer. */
export interface Keyword {
  /**
   * The English name, shown in the help and used as the identity that kindOf refers to, so it has
   * to be unique.
   */
  word: string;
  russian: string;
  about: string;
  /**
   * Only the source of this expression is used, so flags set here have no effect. An optional
   * plural s and the word boundaries are added in findKeywords.
   */
  pattern: RegExp;
  /** The answer takes time, asks the user something or starts work. */
  isAction?: true;
  /** The answer needs more than text, so it is not available in rooms and demos. */
  isChatOnly?: true;
  /** The more general keyword. If a message contains both, only this one is used. */
  kindOf?: string;
  /** Matches the stem of the Russian word in all its forms. */
  stem: RegExp;
  handler: TurnHandler;
}

/**
 * Every call returns the same answer object, so code that wants to change an answer has to copy it
 * first.
 */
const replyWith =
  (answer: Answer): TurnHandler =>
  async () =>
    answer;

/**
 * Writes the opening with the title of the current chat, then appends the guide. The guide
 * receives a translating function, so its parts are put into the language of the workspace while
 * it is built.
 */
const sendLongText: TurnHandler = async (turn) => {
  const title = getShownTitle(turn.w, requireThread(turn.w, turn.threadId));
  const opening = formatAnswer(turn, 'As promised, here is a long read for “{title}”.', {
    title,
  });
  return { text: `${opening}\n\n${longGuide((text, values) => translate(turn.w, text, values))}` };
};

/**
 * The order here is the order of rows in the help table. It does not affect the order of answers,
 * because findKeywords sorts by position in the message.
 */
export const keywords: Keyword[] = [
  {
    word: 'table',
    russian: 'таблица',
    about: 'figures you can sort',
    pattern: /table/,
    stem: /таблиц/,
    handler: replyWith({ text: table }),
  },
  {
    word: 'code',
    russian: 'код',
    about: 'a piece of code',
    pattern: /code/,
    stem: /код/,
    handler: replyWith({ text: code }),
  },
  {
    word: 'math',
    russian: 'формулы',
    about: 'formulas',
    pattern: /math/,
    stem: /формул|математик/,
    handler: replyWith({ text: math }),
  },
  {
    word: 'diagram',
    russian: 'схема',
    about: 'a diagram of a process',
    pattern: /diagram/,
    stem: /схем|диаграмм/,
    handler: replyWith({ text: diagram }),
  },
  {
    word: 'page',
    isChatOnly: true,
    russian: 'страница',
    about: 'a small app that runs in the chat',
    pattern: /page|app/,
    stem: /страниц|приложени/,
    handler: replyWith({
      text: 'A packing list that you can tick off right here:',
      html: { html: packingPage, title: 'Packing list', height: 520 },
    }),
  },
  {
    word: 'budget',
    kindOf: 'page',
    isChatOnly: true,
    russian: 'бюджет',
    about: 'a small page that adds up your costs',
    pattern: /budget/,
    stem: /бюджет|смет/,
    handler: replyWith({
      text: 'A budget that adds itself up. Run it and change the numbers:',
      html: { html: budgetPage, title: 'Budget', height: 440 },
    }),
  },
  {
    word: 'browser',
    isChatOnly: true,
    russian: 'браузер',
    about: 'a site, opened in my own browser',
    pattern: /browser/,
    stem: /браузер/,
    handler: browse('example.org'),
  },
  {
    word: 'image',
    isChatOnly: true,
    russian: 'картинка',
    about: 'a picture',
    pattern: /image|picture/,
    stem: /картин/,
    handler: sendImage,
  },
  {
    word: 'file',
    isChatOnly: true,
    russian: 'файл',
    about: 'a file to open or save',
    pattern: /file/,
    stem: /файл/,
    handler: sendFile,
  },
  {
    word: 'steps',
    russian: 'шаги',
    about: 'five steps of work, one after another',
    pattern: /step/,
    stem: /шаг/,
    handler: withTool('list_bots', runSampleSteps),
  },
  {
    word: 'summary',
    russian: 'сводка',
    about: 'what happened since yesterday',
    pattern: /summary|sum up/,
    stem: /сводк/,
    handler: withTool('list_bots', summarizeActivity),
  },
  {
    word: 'team',
    isAction: true,
    russian: 'команда',
    about: 'work handed to a teammate',
    pattern: /team/,
    stem: /команд|коллег/,
    handler: withTool('coordinate_bots', askTeammate),
  },
  {
    word: 'remember',
    russian: 'запомни',
    about: 'a note I keep about you',
    pattern: /remember/,
    stem: /запомн/,
    handler: replyWith({
      text: 'Tell me what to remember, for example: **remember that I like tea**. If every bot should know it, write **remember for all: Anna is our accountant**.',
    }),
  },
  {
    word: 'data',
    russian: 'данные',
    about: 'the figures above, saved as a table',
    pattern: /data/,
    stem: /данны/,
    handler: saveFigures,
  },
  {
    word: 'ask',
    isAction: true,
    russian: 'спроси',
    about: 'an action that waits for your approval',
    pattern: /ask/,
    stem: /спрос/,
    handler: showApprovalCard,
  },
  {
    word: 'undo',
    isAction: true,
    russian: 'отмена',
    about: 'a change you can undo',
    pattern: /undo/,
    stem: /отмен/,
    handler: showUndoCard,
  },
  {
    word: 'question',
    isAction: true,
    russian: 'вопрос',
    about: 'a question with answers to choose from',
    pattern: /question/,
    stem: /вопрос/,
    handler: showQuestionCard,
  },
  {
    word: 'form',
    isChatOnly: true,
    isAction: true,
    russian: 'анкета',
    about: 'a form to fill in',
    pattern: /form/,
    stem: /анкет/,
    handler: showForm,
  },
  {
    word: 'secret',
    isChatOnly: true,
    isAction: true,
    russian: 'секрет',
    about: 'a key that never appears in the chat',
    pattern: /secret/,
    stem: /секрет/,
    handler: showSecretField,
  },
  {
    word: 'sign in',
    isChatOnly: true,
    isAction: true,
    russian: 'вход',
    about: 'a site where you need to sign in',
    pattern: /sign[ -]?in/,
    stem: /вход|войти/,
    handler: showSignInCard,
  },
  {
    word: 'long',
    isAction: true,
    russian: 'длинный',
    about: 'a very long answer',
    pattern: /long/,
    stem: /длинн/,
    handler: sendLongText,
  },
  {
    word: 'slow',
    isAction: true,
    russian: 'медленно',
    about: 'an answer that takes half a minute',
    pattern: /slow/,
    stem: /медленн/,
    handler: replyWith({ text: slow, durationMs: 30_000 }),
  },
  {
    word: 'fail',
    isAction: true,
    russian: 'сбой',
    about: 'an answer that gets cut off',
    pattern: /fail/,
    stem: /сбой|сбо/,
    handler: replyWith({ text: failing, failureReason: 'That was on purpose, for practice.' }),
  },
];

/** A message with at most this many words counts as a short request. */
const MAX_SHORT_WORDS = 4;

/** The words that may appear before and between keywords in a request. */
const fillerPattern =
  /^(?:[\s,.;:!&+]|and|then|please|show me|help|an?|the|и|потом|пожалуйста|помощь|покажи(?:те)?(?: мне)?)*$/iu;

/**
 * Returns the keywords that a message asks for, in order. In a longer message, keywords with
 * `isAction` only count at its beginning: a sentence that merely mentions a team must not start
 * work.
 */
export function findKeywords(message: string): Keyword[] {
  const text = message.trim();
  // Looks for each keyword once, at its first occurrence, so a word that is repeated does not give
  // its answer twice.
  const found = keywords
    .flatMap((word) => {
      const { pattern, stem } = word;
      // English words may take a plural s, while a Russian stem may take any ending. The groups
      // keep alternatives such as page|app together, so that the s applies to both.
      const either = `(?:${pattern.source})s?|(?:${stem.source})\\p{L}*`;
      // The lookarounds demand whole words, so team is not found in teammate. They stand in for
      // \b, which in JavaScript does not treat Cyrillic letters as parts of a word.
      const match = new RegExp(`(?<![\\p{L}\\d])(?:${either})(?![\\p{L}\\d])`, 'iu').exec(text);
      // The end is kept as well, because the text between two hits decides below whether they form
      // a list of requests.
      return match ? [{ word, at: match.index, end: match.index + match[0].length }] : [];
    })
    .sort((one, other) => one.at - other.at);
  // In a short message every keyword counts, wherever it stands. “Ask the team” has three words
  // and gives both ask and team.
  const isShort = text.split(/\s+/).length <= MAX_SHORT_WORDS;
  // Finds the first keyword that has something other than filler between it and the one before, or
  // before it at the start of the message. In “The whole code, please, and tell me how long it is”
  // that is code, at index 0, because “whole” is no filler. The result is -1 when the keywords
  // form a plain list; text after the last keyword is not looked at.
  const firstMention = found.findIndex(
    ({ at }, i) => !fillerPattern.test(text.slice(found[i - 1]?.end ?? 0, at)),
  );
  // The index must still be that of found when it is compared with firstMention, so this filter
  // has to run first. In the example above, long has index 1 and isAction and is dropped, while
  // code has no isAction and stays. The last filter then removes a general keyword if a more
  // specific one is left, such as page beside budget.
  return found
    .filter(({ word }, i) => isShort || !word.isAction || firstMention === -1 || i < firstMention)
    .map(({ word }) => word)
    .filter(({ word }, _, all) => !all.some(({ kindOf }) => kindOf === word));
}

/**
 * Russian is the one special case; every other language gets the English word.
 */
export const getKeywordName = (
  w: Workspace,
  { word, russian }: Pick<Keyword, 'word' | 'russian'>,
): string => (languageOf(w) === 'ru' ? russian : word);
