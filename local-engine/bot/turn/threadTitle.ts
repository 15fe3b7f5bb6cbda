import { generateText } from 'ai';
import { anySignal } from '../../base/anySignal';
import { patient } from '../../base/patience';
import type { Workspace } from '../../context';
import { publishBot } from '../../homes/bots/bots';
import { isLentModel } from '../../homes/bots/lentModel';
import { withoutTags } from '../../homes/threads/attachments';
import { readBranch } from '../../homes/threads/history';
import { isUnnamed } from '../../homes/threads/newThread';
import { inOneLine } from '../../homes/threads/oneLine';
import { findThread, nameThread } from '../../homes/threads/threads';
import { askHelper, hasHelper } from '../../reach/models/helper';
import { selectionOf } from '../../reach/models/selection';
import type { MessageRecord } from '../../wire';
import { openChosen } from './chosenModel';
import { practices } from './means';
import { OwnPurse, payFor } from './purse';
import { shorten } from './shorten';
import type { Turn } from './turn';

const LONGEST = 48;
const MOST_READ = 600;
const PATIENCE = patient(20_000);

const firstWords = ({ text }: Pick<MessageRecord, 'text'>): string => inOneLine(text, LONGEST);

function give(w: Workspace, threadId: string, title: string): void {
  nameThread(w, threadId, title);
  publishBot(w, findThread(w, threadId).botId, threadId);
}

/** A thread that was opened without a name of its own is called by its first words. */
export function nameByFirstMessage(w: Workspace, threadId: string, text: string): void {
  const { title, lastAt } = findThread(w, threadId);
  const words = firstWords({ text });
  if (lastAt === 0 && words && isUnnamed(title)) give(w, threadId, words);
}

/** The title as a model gives it, without what it likes to put around it. */
export function readTitle(answer: string): string {
  const [line = ''] = answer.trim().slice(0, 1000).split('\n');
  const title = line
    .replace(/^(title|заголовок|название)\s*:\s*/i, '')
    .replace(/^["'“„«*#\s]+|["'”“»*.\s]+$/g, '');
  return title.length > LONGEST ? '' : title;
}

/** Asks the helper, or without one the model that has just answered. */
async function askForTitle(turn: Turn, prompt: string): Promise<string> {
  const { w } = turn;
  if (hasHelper(w)) return askHelper(w, { prompt, within: PATIENCE, turn });
  const { instanceId, model: id } = selectionOf(turn);
  const choice = { instanceId, model: id };
  // What somebody lends is for answers.
  if (isLentModel(choice)) return '';
  const { model } = await openChosen(w, choice);
  const abortSignal = anySignal(w.ending, AbortSignal.timeout(PATIENCE));
  const purse = new OwnPurse(turn, { isUnattended: true });
  return payFor(purse, choice, prompt, () =>
    generateText({ model, prompt, abortSignal, maxRetries: 0 }),
  );
}

/** Gives a thread a short title once its first question is answered, unless somebody has named it. */
export async function nameByExchange(turn: Turn): Promise<void> {
  const { w, threadId } = turn;
  const isNameless = (first: MessageRecord) => {
    const { title } = findThread(w, threadId);
    return isUnnamed(title) || title === firstWords(first);
  };
  const [question, ...others] = w.db
    .all<{ record: string }>(
      `SELECT record FROM messages WHERE threadId = ? AND record ->> 'role' = 'user'
        ORDER BY seq LIMIT 2`,
      threadId,
    )
    .map(({ record }): MessageRecord => JSON.parse(record));
  if (!question || others.length > 0 || !isNameless(question)) return;
  if (practices(turn)) return;
  const talk = readBranch(w, threadId).filter(({ kind }) => kind === 'text');
  const said = talk.map(({ role, text }) => `${role}: ${shorten(withoutTags(text), MOST_READ)}`);
  const prompt = `Give this conversation a title of two to five words, in its own language. Write nothing else.\n\n${said.join('\n\n')}`;
  // Its first words remain a good name.
  const title = readTitle(await askForTitle(turn, prompt).catch(() => ''));
  if (title && !w.ending.aborted && isNameless(question)) give(w, threadId, title);
}
