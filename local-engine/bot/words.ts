/*
 * Chooses scripted answers by the words in a message. Each entry of the table joins a pattern to a
 * script, which gets the turn and promises an answer; some answers are fixed texts, others come
 * from scripts that work with the turn. The search at the end returns the matching entries and
 * plays none of them, which is left to the caller.
 */
import { findThread } from '../workspace/threads';
import { ask, form, question, secret, signIn, undo } from './cards';
import { longGuide } from './samples/guide';
import { packingPage } from './samples/page';
import { code, diagram, failing, math, slow, table } from './samples/texts';
import { askTeammate } from './team';
import type { Answer, Script } from './turn';
import { file, image, steps, summary } from './work';

/** A word in a message that decides what the answer holds. */
export interface Word {
  word: string;
  about: string;
  /**
   * Only the source of the pattern is used: word boundaries, a plural s and the disregard of case
   * are added in `wordsIn`, and flags set here have no effect.
   */
  pattern: RegExp;
  play: Script;
}

/**
 * For answers that do not depend on the turn. The same object is given out at each play, so
 * whoever receives it must not change it.
 */
const say =
  (answer: Answer): Script =>
  async () =>
    answer;

const long: Script = async (turn) => {
  // Looked up when the script plays, so the text quotes the title that the thread has at that
  // moment.
  const { title } = findThread(turn.w, turn.threadId);
  return { text: `A long read, as promised, written into “${title}”.\n\n${longGuide()}` };
};

export const words: Word[] = [
  { word: 'table', about: 'figures you can sort', pattern: /table/, play: say({ text: table }) },
  { word: 'code', about: 'a piece of program text', pattern: /code/, play: say({ text: code }) },
  { word: 'math', about: 'formulas', pattern: /math/, play: say({ text: math }) },
  {
    word: 'diagram',
    about: 'a drawing of a process',
    pattern: /diagram/,
    play: say({ text: diagram }),
  },
  {
    word: 'page',
    about: 'a small app that runs in the chat',
    pattern: /page|app/,
    play: say({
      text: 'A packing list that you can tick off right here:',
      html: { html: packingPage, title: 'Packing list', height: 520 },
    }),
  },
  { word: 'image', about: 'a picture', pattern: /image|picture/, play: image },
  { word: 'file', about: 'a file to open or save', pattern: /file/, play: file },
  { word: 'steps', about: 'five steps of work, one after another', pattern: /step/, play: steps },
  {
    word: 'summary',
    about: 'what happened since yesterday',
    pattern: /summary|sum up/,
    play: summary,
  },
  { word: 'team', about: 'work handed to a colleague', pattern: /team/, play: askTeammate },
  { word: 'ask', about: 'an action that waits for your yes', pattern: /ask/, play: ask },
  { word: 'undo', about: 'a change you can take back', pattern: /undo/, play: undo },
  {
    word: 'question',
    about: 'a question with answers to choose',
    pattern: /question/,
    play: question,
  },
  { word: 'form', about: 'a form to fill in', pattern: /form/, play: form },
  { word: 'secret', about: 'a key that never enters the chat', pattern: /secret/, play: secret },
  {
    word: 'sign in',
    about: 'a site that wants you to sign in',
    pattern: /sign[ -]?in/,
    play: signIn,
  },
  { word: 'long', about: 'a very long answer', pattern: /long/, play: long },
  {
    word: 'slow',
    about: 'an answer that takes half a minute',
    pattern: /slow/,
    play: say({ text: slow, takes: 30_000 }),
  },
  {
    word: 'fail',
    about: 'an answer that breaks off',
    pattern: /fail/,
    play: say({ text: failing, breaksOff: 'It was meant to, for practice.' }),
  },
];

/** The words in a message, in the order in which they are written. */
export function wordsIn(message: string): Word[] {
  // Each entry appears at most once, at its first match, and a message without a match gives an
  // empty list. “Apps, then a TABLE” gives page (at 0) and then table (at 13). The boundaries keep
  // “stable” from matching table. The group is needed for patterns with alternatives: without it,
  // `\bpage|apps?\b` would also match “pageant”.
  return words
    .map((word) => ({
      word,
      at: message.search(new RegExp(`\\b(?:${word.pattern.source})s?\\b`, 'i')),
    }))
    .filter(({ at }) => at >= 0)
    .sort((one, other) => one.at - other.at)
    .map(({ word }) => word);
}
