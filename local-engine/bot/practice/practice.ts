/*
 * Answers messages without a model, by trying a fixed series of readers and then the words in the
 * text. answerWords returns at the first reader that recognises the message, so the order of its
 * checks decides what an ambiguous message means. If none does, the scripts of all words found are
 * played in turn and their answers joined where possible. Attachments, greetings and help are the
 * last resort. practiceAnswer wraps this and adapts the final text for rooms.
 */
import { inLanguage, phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { attachmentsIn, withoutTags } from '../../homes/threads/attachments';
import { inOneLine } from '../../homes/threads/oneLine';
import { findThread } from '../../homes/threads/threads';
import { listTrustedServers } from '../../reach/computers/workPlace';
import { findOwnModel } from '../../reach/models/leavePractice';
import { selectionOf } from '../../reach/models/selection';
import { withinOf } from '../../sharing/loan';
import { moveScript, offerRoutine } from '../asking/cards';
import { folderScript } from '../tools/folderFiles';
import type { Answer, Script, Turn } from '../turn/turn';
import { browseScript } from './browse';
import { handoverScript } from './handover';
import { rememberScript } from './remember';
import { readRoutineWish } from './routineWish';
import { serverScript } from './serverWish';
import { tidyScript } from './tidyWish';
import { findWish } from './wishes';
import { nameOf, words, wordsIn } from './words';

/**
 * An example row for the help table. It is not in words, because a different reader recognises
 * such requests.
 */
const repeating = {
  word: 'every morning at 8',
  russian: 'каждое утро в 8',
  about: 'whatever you write with it, again and again',
};

const tidying = {
  word: 'archive the chat about taxes',
  russian: 'убери в архив чат про налоги',
  about: 'one chat less; **call this chat Taxes** gives it a name',
};

/**
 * Shown in the help only if the workspace has a trusted server, since these requests need one.
 */
const onServer = [
  {
    word: 'list the files on my server',
    russian: 'покажи файлы на моём сервере',
    about: 'what lies in its home folder',
  },
  {
    word: 'run df -h on my server',
    russian: 'выполни df -h на моём сервере',
    about: 'the answer of a command, once you have allowed it',
  },
];

function help(w: Workspace): string {
  const hasServer = listTrustedServers(w).length > 0;
  // Each row becomes one line of a Markdown table, so a name or description must contain neither a
  // line break nor a pipe.
  const rows = [...words, repeating, tidying, ...(hasServer ? onServer : [])].map(
    (word) => `| **${nameOf(w, word)}** | ${phrase(w, word.about)} |`,
  );
  const text =
    'I am a practice bot: I answer on this computer, without a model and without any outside service. Begin a message with one of these words, or with several at once:\n\n| Word | You get |\n| --- | --- |\n{rows}';
  return phrase(w, text, { rows: rows.join('\n') });
}

/** The word in a sentence of its own asks the bot for something else. */
export const asksForHelp = (text: string): boolean =>
  /\bhelp\b|помощь/i.test(text) && withoutTags(text).trim().split(/\s+/).length <= 3;

const plain =
  'I only practise here: connect a model under **Settings**, **AI & Models** for real answers, or write **help**.';

/** In a room or a demo the settings of its reader would not help. */
const plainWithin =
  'I only practise here, because no model is connected for me yet. Write **help** to see what I can show.';

const byChoice =
  'This chat practises, because **Practice** is its model. Choose **{model}** above the chat for real answers, or write **help**.';

/** Practising is for want of a model, until there is one. */
function sayPlainly(turn: Turn): string {
  const { w } = turn;
  // Checked before the model, because these readers get the same advice whichever model the owner
  // has.
  if (withinOf(turn)) return phrase(w, plainWithin);
  // If a model of one's own exists, practising must have been chosen for this chat, so the answer
  // names that model and where to pick it.
  const own = findOwnModel(w);
  return own ? phrase(w, byChoice, { model: own.model }) : phrase(w, plain);
}

const heardFromApp =
  'Your choice in **{app}** has arrived. A real model would go on from here with what you chose.';

/** What to say when no word asks for anything in particular. */
function plainAnswer(turn: Turn, text: string): string {
  // The checks run from top to bottom and the first match answers, so “Hello, help” is greeted and
  // does not get the help table.
  const { w } = turn;
  if (/^\s*(hi|hello|hey|good (morning|evening|day)|привет|здравствуй)/i.test(text)) {
    return phrase(
      w,
      'Hello! Good to see you. I am a practice bot, so I have no model behind me, but I can show you around. Write **help** to see what I know, or try **page** for a start.',
    );
  }
  if (/\b(thanks|thank you)\b|спасибо/i.test(text)) {
    return phrase(w, 'You are welcome. I am here whenever you need me.');
  }
  if (asksForHelp(text)) return help(w);
  // Messages about a choice in an app begin with this sign and carry the app's name in the first
  // pair of angle quotes.
  const [, app] = /^🧩 .*?«(.+?)»/u.exec(text) ?? [];
  if (app) return phrase(w, heardFromApp, { app: inOneLine(app, 80) });
  return sayPlainly(turn);
}

const thanks =
  'Thank you, {files} arrived. You find everything in your message whenever you like. I am a practice bot and cannot look inside.';

/** Two answers as one message, or nothing when both want the same place in it. */
function joinAnswers(first: Answer, second: Answer): Answer | null {
  // Text can be joined, but any other part has room for one value. If both answers have it, the
  // spread below would silently drop the first one's.
  const taken = Object.keys(first).filter((part) => part !== 'text' && part in second);
  // An answer that breaks off may come second, because nothing follows it then, but not first. One
  // that takes time is kept apart on either side.
  if (taken.length > 0 || first.breaksOff || first.takes || second.takes) return null;
  return { ...first, ...second, text: `${first.text}\n\n${second.text}` };
}

const reminder =
  /^\s*(?:please\s+)?(?:remind me (?:to|of|about|that)|напомни(?:те)?(?: мне)?(?:,? что| о| про)?)\s+(.+)/isu;

/** What a routine was set up to say, when its time has come. */
function remind({ w, threadId }: Turn, text: string): Answer | null {
  // The text after the opening words is the task: “remind me to water the plants” gives “water the
  // plants”.
  const [, task] = reminder.exec(text) ?? [];
  // Outside a routine's own thread this is a request to set up a reminder, so it is left to the
  // readers that follow.
  if (!task || !findThread(w, threadId).settings.automation) return null;
  return { text: phrase(w, 'Your reminder: **{task}**', { task: inOneLine(task, 200) }) };
}

const usesQuickModel = (turn: Turn): boolean => selectionOf(turn).model === 'practice-quick';

const wantsTheRest = /^\s*(please )?(continue|go on)\b|^\s*продолж(и|ай)/i;
const nothingLeft =
  'There is nothing I could go on with. Ask me again, and I answer from the beginning.';

const onlyWords =
  'Here I can show only words. Write **{word}** to me in a chat of your own, and you see what I mean.';

/** Nobody wishes for anything in more characters than these. What shall be remembered may be longer. */
const LONGEST_WISH = 2000;

const answerWords =
  (text: string): Script =>
  async (turn) => {
    // Comes first, because the text of a due routine could otherwise be read as a new request.
    const due = remind(turn, withoutTags(text));
    if (due) return due;
    // An over-long message becomes an empty one for most readers. Those given text instead, such
    // as rememberScript, still see all of it.
    const wished = text.length <= LONGEST_WISH ? text : '';
    const atServer = serverScript(turn, wished);
    if (atServer) return inLanguage(turn.w, await atServer(turn));
    const browsing = browseScript(wished);
    if (browsing) return browsing(turn);
    const sending = folderScript(turn, withoutTags(text));
    if (sending) return sending(turn);
    // Evaluated from left to right, so a message that fits several of these goes to the first one.
    const known =
      handoverScript(wished) ??
      rememberScript(text) ??
      tidyScript(withoutTags(wished)) ??
      findWish(wished);
    if (known) return inLanguage(turn.w, await known(turn));
    if (wantsTheRest.test(text)) {
      // Falls back to a plain sentence if the thread has nothing left over.
      return turn.w.turns.takeLeftOver(turn.threadId) ?? { text: phrase(turn.w, nothingLeft) };
    }
    // Tried before readRoutineWish, so a message that moves something does not also lead to the
    // offer of a new routine.
    const move = moveScript(turn, withoutTags(wished));
    if (move) return inLanguage(turn.w, await move(turn));
    const wish = readRoutineWish(withoutTags(wished), turn.w.clock.now());
    if (wish) return inLanguage(turn.w, await offerRoutine(turn, wish));
    // Reads the full text, so words are found in messages above LONGEST_WISH too.
    const asked = wordsIn(withoutTags(text));
    // The quick model skips the thinking and goes straight to the answer.
    if (!usesQuickModel(turn)) {
      const wish = asked.map((word) => nameOf(turn.w, word)).join(', ');
      const thought = wish
        ? 'The message asks for {words}. I have that ready, so I only put it in order.'
        : 'No word here asks for anything in particular. I answer briefly and say what I can do.';
      await turn.think(phrase(turn.w, thought, { words: wish }));
    }
    // Holds what has been joined so far and not yet said.
    let answer: Answer | null = null;
    // In rooms and demos the script of a chat-only word is not played at all; a sentence that
    // names the word takes its place.
    const showsOnlyWords = withinOf(turn) !== undefined;
    for (const word of asked) {
      const next: Answer =
        showsOnlyWords && word.isForChat
          ? { text: phrase(turn.w, onlyWords, { word: nameOf(turn.w, word) }) }
          : inLanguage(turn.w, await word.play(turn));
      const joined: Answer | null = answer ? joinAnswers(answer, next) : next;
      // If the two do not fit together, the earlier answer goes out as its own message and the new
      // one starts over. For A, B and C where only C cannot be joined, A and B are said together
      // and C is returned. The next word has already been played by then.
      if (!joined && answer) await turn.say(answer);
      answer = joined ?? next;
    }
    if (answer) return answer;
    const files = attachmentsIn(turn.w, text).map(({ name }) => `**${name}**`);
    // Files are acknowledged only if no word asked for anything; without files, the plain answers
    // get their turn.
    if (files.length === 0) return { text: plainAnswer(turn, withoutTags(text)) };
    return { text: phrase(turn.w, thanks, { files: files.join(', ') }) };
  };

/** Rooms show what bots write as it is. */
const inPlainText = (answer: Answer): Answer =>
  answer.text ? { ...answer, text: answer.text.replace(/\*\*(.+?)\*\*/g, '$1') } : answer;

/** Answers a message by the words in it. */
export const practiceAnswer =
  (text: string): Script =>
  async (turn) => {
    const answer = await answerWords(text)(turn);
    // Only rooms lose the bold marks; demos keep them.
    return withinOf(turn) === 'room' ? inPlainText(answer) : answer;
  };
