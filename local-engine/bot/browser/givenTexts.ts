import { requireBot } from '../../workspaces/bots/bots';
import { listResponsibleBots } from '../../workspaces/bots/delegatedJobs';
import { readBranch } from '../../workspaces/threads/threadContext';
import type { Turn } from '../turn/turn';

/**
 * The tools that return text written by others. Those that return notes and tables of the bot do not
 * count: it could have put its own text together there.
 */
const outsideTools = /^(read_mail|github_read|mcp__.+)$/;

/**
 * What a bot or its app adds to a message of the user stands below one of these marks: the choice in
 * an app, for example, or the summary of an earlier chat. Lines that begin with ">" quote the bot.
 */
const botMark =
  /^(?:🧩|🛠|Context from the previous chat \(|Контекст из прошлого чата \(|\[(?:Canvas context|Контекст Canvas|Selected element in Canvas|Выбранный элемент в Canvas) «)/mu;

interface UserText {
  seq: number;
  id: string;
  text: string;
  /** Whether a routine or another automation has sent it. */
  isTask: boolean;
  /** Whether another person has, as in the history of a lent bot or in a room. */
  isByOther: boolean;
}

/** Returns the messages to the bot and to those that have given it the task, newest first. */
const readUserTexts = ({ w, botId, threadId }: Turn, limit = -1): UserText[] =>
  listResponsibleBots(w, { botId, threadId })
    .flatMap((one) =>
      w.db
        .all<Pick<UserText, 'seq' | 'id' | 'text'> & { automation: number; authorId: string }>(
          `SELECT seq, id, record ->> '$.text' AS text, record ->> '$.automation' AS automation,
              coalesce(record ->> '$.authorId', accountId) AS authorId
            FROM messages WHERE accountId = ? AND threadId = ? AND record ->> '$.role' = 'user'
              AND record ->> '$.isForm' IS NULL ORDER BY seq DESC LIMIT ?`,
          w.accountId,
          one.threadId,
          limit,
        )
        .map(({ text, automation, authorId, ...rest }) => ({
          ...rest,
          text: (text.split(botMark)[0] ?? '').replace(/^>.*/gm, ''),
          isTask: automation === 1,
          isByOther: authorId !== w.accountId,
        })),
    )
    .filter(({ text }) => text !== '')
    .toSorted((one, other) => other.seq - one.seq);

/** Returns what its user has typed to the bot and to those that have given it the task. */
export const readTypedTexts = (turn: Turn): string[] =>
  readUserTexts(turn).flatMap(({ text, isTask, isByOther }) => (isTask || isByOther ? [] : [text]));

/** Returns the last message that a person has typed to them. */
export const findLastTyped = (turn: Turn): UserText | undefined =>
  readUserTexts(turn, 20).find(({ isTask }) => !isTask);

/** Returns what tells the bot who it is and what to do. Another bot may have written that. */
export const readTasks = (turn: Turn): string[] => [
  ...listResponsibleBots(turn.w, turn).flatMap((one) => {
    const { instructions = '', description = '' } = requireBot(turn.w, one.botId).settings;
    return [instructions, description];
  }),
  ...readUserTexts(turn).flatMap(({ text, isTask, isByOther }) =>
    isTask || isByOther ? [text] : [],
  ),
];

/** Returns the results of tools in these conversations: only those from outside, or all. */
export const readResults = ({ w, botId, threadId }: Turn, isOutside: boolean): string[] =>
  listResponsibleBots(w, { botId, threadId })
    .flatMap((one) => readBranch(w, one.threadId))
    .filter(({ call }) => call && (!isOutside || outsideTools.test(call.name)))
    .map(({ tool }) => tool?.output ?? '');

/**
 * Whether the last message of a person has a number such as the one of a parcel or an order. It may have
 * some letters, but no words.
 */
export function isGivenNumber(turn: Turn, value: string): boolean {
  const join = (text: string) => text.replace(/[\s./-]/g, '').toLowerCase();
  const number = join(value);
  const digits = number.replace(/\D/g, '').length;
  const isNumber = /^[a-z\d]+$/.test(number) && digits >= 4 && digits > number.length / 2;
  return isNumber && join(findLastTyped(turn)?.text ?? '').includes(number);
}
