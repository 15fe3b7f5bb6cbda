/*
 * Answers a message when no model is at work, by passing it through a chain of handler finders and
 * then through the keywords. answerMessage stops at the first finder that recognises the text, so
 * their order settles what an ambiguous message means. Otherwise it runs the handlers of the
 * keywords found and merges their answers into as few messages as possible. Thanks for files and
 * the default answers come last. answerWithPracticeBot is the entry point and removes bold marks
 * from the returned answer in rooms.
 */
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { listTrustedServers } from '../../integrations/computers/workPlace';
import { modelSelectionOf } from '../../integrations/models/modelSelection';
import { findConnectedModel } from '../../integrations/models/replacePracticeModel';
import { getHostedPlace } from '../../sharing/loan';
import { parseAttachments, withoutAttachmentTags } from '../../workspaces/threads/attachments';
import { requireThread } from '../../workspaces/threads/threads';
import { toSingleLine } from '../../workspaces/threads/toSingleLine';
import { findFolderFileHandler } from '../tools/folderFiles';
import { formatAnswer, listInBold } from '../turn/formatAnswer';
import type { Answer, Turn, TurnHandler } from '../turn/turn';
import { findBrowseHandler } from './browse';
import { findChatHandler } from './chatIntents';
import { findHandoverHandler } from './handover';
import { findKeywords, getKeywordName, keywords } from './keywords';
import { findMemoryHandler } from './memoryIntents';
import { findOverviewHandler } from './overviewIntents';
import { findRescheduleHandler, proposeRequestedRoutine } from './practiceCards';
import { parseRoutineIntent } from './routineIntents';
import { findServerHandler } from './serverIntent';
import { translateAnswer } from './translateAnswer';

/**
 * Extra rows for the help table. These requests are recognised by finders of their own, not by
 * findKeywords, so they do not belong in keywords.
 */
const routineExample = {
  word: 'every morning at 8',
  russian: 'каждое утро в 8',
  about: 'whatever you ask for, again and again',
};

const archiveExample = {
  word: 'archive the chat about taxes',
  russian: 'убери в архив чат про налоги',
  about: 'one chat fewer; **call this chat Taxes** gives it a name',
};

const serverExamples = [
  {
    word: 'list the files on my server',
    russian: 'покажи файлы на моём сервере',
    about: 'what is in its home folder',
  },
  {
    word: 'run df -h on my server',
    russian: 'выполни df -h на моём сервере',
    about: 'the output of a command, once you have allowed it',
  },
];

function formatHelp(w: Workspace): string {
  // Requests to a server are of use only with a trusted one, so their examples are left out
  // otherwise.
  const hasServer = listTrustedServers(w).length > 0;
  const rows = [
    ...keywords,
    routineExample,
    archiveExample,
    ...(hasServer ? serverExamples : []),
  ].map((word) => `| **${getKeywordName(w, word)}** | ${translate(w, word.about)} |`);
  const text =
    'I am a practice bot: I answer on this computer, without a model and without any outside service. Start a message with one or more of these words:\n\n| Word | You get |\n| --- | --- |\n{rows}';
  return translate(w, text, { rows: rows.join('\n') });
}

/**
 * Returns whether a message only asks for help. In a longer sentence, "help" is part of another
 * request.
 */
export const isHelpRequest = (text: string): boolean =>
  /\bhelp\b|помощь/i.test(text) && withoutAttachmentTags(text).trim().split(/\s+/).length <= 3;

const noModelText =
  "I'm only practising here: connect a model under **Settings**, **AI & Models** for real answers, or write **help**.";

/** Readers in a room or a demo cannot open the settings of the bot's owner. */
const noModelInRoomText =
  "I'm only practising here, because I have no model yet. Write **help** to see what I can show you.";

const practiceChosenText =
  'This chat is only for practice, because its model is **Practice**. Choose **{model}** above the chat for real answers, or write **help**.';

/**
 * Explains that no model is connected, or that the user has chosen the practice bot although a
 * model is connected.
 */
function describeMissingModel(turn: Turn): string {
  const { w } = turn;
  // Has to come before the look at models: the other two texts point to settings or to the model
  // choice, which these readers cannot use.
  if (getHostedPlace(turn)) return translate(w, noModelInRoomText);
  // A connected model means that the practice bot was picked for this chat, so the text names the
  // model to switch to.
  const own = findConnectedModel(w);
  return own ? translate(w, practiceChosenText, { model: own.model }) : translate(w, noModelText);
}

const appChoiceText = 'Your choice in **{app}** has arrived. A real model would take it from here.';

/** Answers a message without a keyword: greetings, thanks, requests for help. */
function getDefaultAnswer(turn: Turn, text: string): string {
  // The first match answers, so a greeting that also contains thanks or “help” is only greeted.
  const { w } = turn;
  if (/^\s*(hi|hello|hey|good (morning|evening|day)|привет|здравствуй)/i.test(text)) {
    return translate(
      w,
      "Hello! Good to see you. I'm a practice bot without a model, but I can show you around. Write **help** to see what I can do, or start with **page**.",
    );
  }
  if (/\b(thanks|thank you)\b|спасибо/i.test(text)) {
    return translate(w, 'You are welcome. I am here whenever you need me.');
  }
  if (isHelpRequest(text)) return formatHelp(w);
  // Each class excludes the character that ends it, so a long run of opening quotes without a
  // closing one fails quickly. The name must stand on the same line as the sign.
  const [, app] = /^🧩 [^«\n]*«([^»\n]+)»/u.exec(text) ?? [];
  // The name comes from the message, so it is put on one line and limited before it goes into the
  // answer.
  if (app) return formatAnswer(turn, appChoiceText, { app: toSingleLine(app, 80) });
  return describeMissingModel(turn);
}

const filesReceivedText =
  "Thank you, {files} arrived. You can always find everything in your message. I'm a practice bot and can't look inside.";

/** Merges two answers into one message. Returns null if both use the same part, such as a card. */
function mergeAnswers(first: Answer, second: Answer): Answer | null {
  // Any part besides the text can hold one value. If both answers had html, the spread below would
  // keep only the second.
  const taken = Object.keys(first).filter((part) => part !== 'text' && part in second);
  // “table, fail” merges, because the failure comes last, but “fail, table” does not. The slow
  // answer has a durationMs and so stays a message of its own on either side.
  if (taken.length > 0 || first.failureReason || first.durationMs || second.durationMs) return null;
  return { ...first, ...second, text: `${first.text}\n\n${second.text}` };
}

/**
 * The linking word is optional and must not run on into letters. “Remind me tomorrow” therefore
 * gives “tomorrow”, not “morrow”. Nothing needs to follow, so the captured task can be empty.
 */
const reminderPattern =
  /^\s*(?:(?:please|can you|could you)\s+)*(?:remind me(?: (?:to|of|about|that))?|(?:напомни|напоминай)(?:те)?(?: мне)?(?:,? (?:что|об?|про))?)(?!\p{L})[\s:,]*(.*)/isu;

/** Returns the text of a reminder when its routine runs. */
function getReminder(turn: Turn, text: string): Answer | null {
  const reminder = reminderPattern.exec(text);
  // Only a thread with an automation delivers reminders. Elsewhere the same words are a request
  // and go on to the finders.
  if (!reminder || !requireThread(turn.w, turn.threadId).settings.automation) return null;
  // A bare “remind me” has no task, so the whole text is shown instead.
  const task = toSingleLine(reminder[1] || text, 200);
  return { text: formatAnswer(turn, 'Your reminder: **{task}**', { task }) };
}

const usesQuickModel = (turn: Turn): boolean => modelSelectionOf(turn).model === 'practice-quick';

const continuePattern = /^\s*(please )?(continue|go on)\b|^\s*продолж(и|ай)/i;
const nothingToContinueText =
  "There is nothing for me to continue. Ask me again and I'll start over.";

const textOnlyText =
  "I can only show text here. Write **{word}** to me in a chat of your own, and you'll see what I mean.";

/** In characters. Longer messages are not searched for requests, except for facts to remember. */
const MAX_REQUEST_LENGTH = 2000;

const answerMessage =
  (text: string): TurnHandler =>
  async (turn) => {
    // Has to be first: the message of a running routine would otherwise be read as a request for a
    // new one.
    const due = getReminder(turn, withoutAttachmentTags(text));
    if (due) return due;
    // Finders that receive request see an empty string for long messages and so find nothing. Pass
    // text only to those that must handle any length.
    const request = text.length <= MAX_REQUEST_LENGTH ? text : '';
    const serverHandler = findServerHandler(turn, request);
    if (serverHandler) return translateAnswer(turn.w, await serverHandler(turn));
    const browseHandler = findBrowseHandler(request);
    if (browseHandler) return browseHandler(turn);
    // Receives the full text, so the length limit does not apply to it.
    const fileHandler = findFolderFileHandler(turn, withoutAttachmentTags(text));
    if (fileHandler) return fileHandler(turn);
    // The finders run from left to right and stop at the first handler. A message that fits both
    // memory and overview patterns is therefore treated as one about memory.
    const knownHandler =
      findHandoverHandler(request) ??
      findMemoryHandler(text) ??
      findChatHandler(withoutAttachmentTags(request)) ??
      findOverviewHandler(request);
    if (knownHandler) return translateAnswer(turn.w, await knownHandler(turn));
    if (continuePattern.test(text)) {
      return (
        turn.w.turns.takeRemainder(turn.threadId) ?? {
          text: translate(turn.w, nothingToContinueText),
        }
      );
    }
    // Tried before parseRoutineIntent, so a request to reschedule does not end in a proposal for
    // another routine.
    const rescheduleHandler = findRescheduleHandler(turn, withoutAttachmentTags(request));
    if (rescheduleHandler) return translateAnswer(turn.w, await rescheduleHandler(turn));
    // The time comes from the workspace's clock, so the parser does not depend on the system time
    // here.
    const requested = parseRoutineIntent(withoutAttachmentTags(request), turn.w.clock.now());
    if (requested) return translateAnswer(turn.w, await proposeRequestedRoutine(turn, requested));
    // Hides the imported list: from here on, keywords means those found in this message, in the
    // order in which they appear. Long messages are searched too, where findKeywords limits the
    // ones with isAction.
    const keywords = findKeywords(withoutAttachmentTags(text));
    // The quick model answers without a visible thought.
    if (!usesQuickModel(turn)) {
      const requested = keywords.map((word) => getKeywordName(turn.w, word)).join(', ');
      const thought = requested
        ? 'The message asks for {words}. I have that ready, so I just need to put it in order.'
        : "The message doesn't ask for anything in particular. I'll answer briefly and say what I can do.";
      await turn.think(translate(turn.w, thought, { words: requested }));
    }
    // The merged answer that has not been written yet. It stays null if there are no keywords.
    let answer: Answer | null = null;
    // True in every hosted place, so there the handler of a chat-only keyword never runs and
    // starts no work.
    const showsOnlyWords = getHostedPlace(turn) !== undefined;
    for (const word of keywords) {
      const next: Answer =
        showsOnlyWords && word.isChatOnly
          ? { text: translate(turn.w, textOnlyText, { word: getKeywordName(turn.w, word) }) }
          : translateAnswer(turn.w, await word.handler(turn));
      const joined: Answer | null = answer ? mergeAnswers(answer, next) : next;
      // When merging fails, the earlier answer is written as a message of its own. For “table,
      // slow, code” the table is written first, then the slow answer, and the code is returned.
      // The handler of the next keyword has already finished at this point.
      if (!joined && answer) await turn.writeMessage(answer);
      answer = joined ?? next;
    }
    if (answer) return answer;
    // Reached only without keywords, so a file sent together with a request is not thanked for
    // separately.
    const files = parseAttachments(turn.w, text).map(({ name }) => name);
    if (files.length === 0) return { text: getDefaultAnswer(turn, withoutAttachmentTags(text)) };
    return { text: formatAnswer(turn, filesReceivedText, { files: listInBold(files) }) };
  };

/** Rooms show plain text, where the asterisks would be visible. */
const removeBold = (answer: Answer): Answer =>
  answer.text ? { ...answer, text: answer.text.replace(/\*\*(.+?)\*\*/g, '$1') } : answer;

/** Returns a handler that answers a message by its keywords, without a model. */
export const answerWithPracticeBot =
  (text: string): TurnHandler =>
  async (turn) => {
    const answer = await answerMessage(text)(turn);
    // Demos are hosted too but keep the bold marks, so this compares with 'room' instead of asking
    // for any hosted place.
    return getHostedPlace(turn) === 'room' ? removeBold(answer) : answer;
  };
